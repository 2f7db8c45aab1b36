/** An icon on a tinted tile, as it stands at the head of a dialog. */
import type { IconName } from '@quenvarlis/design-tokens';
import { Icon } from './Icon';

export interface IconTileProps {
  readonly icon: IconName;
  readonly tone?: 'primary' | 'neutral' | 'success' | 'warning' | 'danger' | 'ai';
  readonly size?: 'sm' | 'md' | 'lg';
  readonly className?: string;
}

export function IconTile({ icon, tone = 'primary', size = 'md', className = '' }: IconTileProps) {
  return (
    <span className={`qv-icon-tile ${className}`.trim()} data-tone={tone} data-size={size} aria-hidden="true">
      <Icon name={icon} />
    </span>
  );
}
