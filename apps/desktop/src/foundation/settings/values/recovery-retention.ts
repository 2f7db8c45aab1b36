/** How long recordings are kept from which a lost dictation or meeting can be recovered. */
import { oneOf } from '@/domain/unknown-value';

const RECOVERY_RETENTIONS = ['forever', '30d', '7d', '1d', 'off'] as const;

export type RecoveryRetention = (typeof RECOVERY_RETENTIONS)[number];

export function normalizeRecoveryRetention(value: unknown): RecoveryRetention {
  return oneOf(RECOVERY_RETENTIONS, value, '30d');
}
