/** What the person lets the assistant do. */
import type { ApprovalMode } from '@/assistant/calls/agent-types';
import { Checkbox } from '@/ui/Choice';
import { SegmentedControl } from '@/ui/SegmentedControl';
import { useTurnChoices } from '@/window/conversation/turn-choices';

const MODES: Readonly<Record<ApprovalMode, string>> = {
  ask: 'Ask before changes',
  readonly: 'Read only',
  full: 'Full access',
};

export function Choices() {
  const { mode, asksForOthers, editsNote } = useTurnChoices();
  return (
    <>
      <SegmentedControl
        label="What the assistant may do"
        labels="all"
        size="sm"
        items={segmentsOf(MODES)}
        value={mode}
        onChange={(chosen) => useTurnChoices.setState({ mode: chosen })}
      />
      <Checkbox
        label="Ask before notes change that aren’t open"
        checked={asksForOthers}
        onChange={(asks) => useTurnChoices.setState({ asksForOthers: asks })}
      />
      <Checkbox
        label="Work on the open note, for my review"
        checked={editsNote}
        onChange={(edits) => useTurnChoices.setState({ editsNote: edits })}
      />
    </>
  );
}

export function segmentsOf<Name extends string>(names: Readonly<Record<Name, string>>) {
  return (Object.keys(names) as Name[]).map((value) => ({ value, label: names[value] }));
}
