/** All tags of the person, with how often they are used. */
import { Button } from '@/ui/Button';
import { hslToHex, tagColorHsl } from '@/workspace/folders/tag-colors';
import { useTagsStore } from '@/workspace/folders/tags-store';

const store = useTagsStore.getState;

export function TagList() {
  const tags = useTagsStore((state) => state.tags);
  return (
    <ul className="tags" aria-label="Tags">
      {tags.map(({ id, name, color, count }) => (
        <li key={id}>
          <TagDot color={color} />
          {name} <small>{count}</small>
          <Button variant="ghost" size="xs" onClick={() => void store().assignAiColor(id)}>
            Recolor
          </Button>
          <Button
            variant="ghost"
            size="icon-xs"
            leftIcon="delete"
            aria-label={`Delete ${name}`}
            onClick={() => void store().deleteTag(id)}
          />
        </li>
      ))}
    </ul>
  );
}

export function TagDot({ color }: { readonly color: string }) {
  const hsl = tagColorHsl(color);
  return <i title={color} style={{ background: hsl ? hslToHex(hsl) : undefined }} />;
}
