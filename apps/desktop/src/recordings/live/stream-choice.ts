/** Whether what is said is written down by the realtime service, which keeps nothing, or by the one that goes on after a break. */
import { create } from 'zustand';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { useSettingsStore } from '@/foundation/settings/settings-store';

interface RealtimeCapability {
  readonly available: boolean;
  /** "pending" until somebody is signed in. */
  readonly reason: 'signed-in' | 'pending' | 'FEATURE_DISABLED';
}

/** What the account may use. The build and the person have a say, too. */
const useRealtimeCapability = create<RealtimeCapability>()(() => capabilityOfAccount());

function capabilityOfAccount(): RealtimeCapability {
  const isSignedIn = currentApiTokenOwner() !== null;
  return { available: isSignedIn, reason: isSignedIn ? 'signed-in' : 'pending' };
}

registerAccountSteps({ reset: () => useRealtimeCapability.setState(capabilityOfAccount()) });

/** The service has refused this account with "FEATURE_DISABLED". */
export function turnOffRealtime(): void {
  useRealtimeCapability.setState({ available: false, reason: 'FEATURE_DISABLED' });
}

/** Whether meetings use the realtime stream, by the build's setting; otherwise they use the other one. */
export function isRealtimeStreamEnabled(): boolean {
  return import.meta.env.VITE_REALTIME_STREAM === 'true';
}

export function isRealtimeCapabilityAvailable(): boolean {
  return isRealtimeStreamEnabled() && useRealtimeCapability.getState().available;
}

export function chooseRealtimeStream(): boolean {
  return useSettingsStore.getState().premiumRealtimeEnabled && isRealtimeCapabilityAvailable();
}
