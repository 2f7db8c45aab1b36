/** Everything of the kit that opens above the page: dialogs, menus, selects and tooltips, in every state. */
import { type ReactNode, useRef, useState } from 'react';
import { openTranscriptionSourceMenu, useTranscriptionSourceMenu } from '@/recordings/transcription/source-menu';
import { Button } from '@/ui/Button';
import { ConfirmDialog } from '@/ui/ConfirmDialog';
import type { ContextMenuItem } from '@/ui/context-menu-items';
import { ContextMenu } from '@/ui/ContextMenu';
import { Popover } from '@/ui/floating/Popover';
import { Tooltip } from '@/ui/floating/Tooltip';
import { askMediaConsent } from '@/ui/media-consent';
import { Modal, type ModalProps } from '@/ui/Modal';
import { Select, type SelectOption } from '@/ui/Select';
import { useContextMenu } from '@/ui/use-context-menu';
import './controls.css';
import './floating.css';

/**
 * Each section keeps its own state, so nothing chosen in one shows in another. The order counts
 * for the browser test beside it, which clicks the first button whose name fits.
 */
export default function FloatingPieces() {
  return (
    <>
      <h3>Dialogs, drawers and sheets</h3>
      <Dialogs />
      <h3>Questions</h3>
      <Questions />
      <h3>Selects</h3>
      <Selects />
      <h3>Menus, popovers and tooltips</h3>
      <Menus />
      <h3>The request to transcribe something into a note</h3>
      <TranscriptionRequest />
    </>
  );
}

/**
 * Each key serves as the button's text, the heading and the accessible name of one dialog, and as
 * its React key. The value holds just the props in which it differs from a plain Modal, so
 * “Dialog” with no props shows the defaults.
 */
const SURFACES: Readonly<Record<string, Partial<ModalProps>>> = {
  Dialog: {},
  'Small dialog': { size: 'sm' },
  'Whole window': { size: 'full' },
  'Sheet from below': { surface: 'sheet-bottom' },
  'Drawer at the right': { surface: 'drawer-right' },
  'Drawer at the left': { surface: 'drawer-left', size: 'sm' },
  'Without movement': { instant: true },
  'Closes only by its buttons': { dismiss: 'explicit' },
};

/**
 * One button for each entry of SURFACES, all with the same Reminder inside, so that the surfaces
 * can be compared with equal content. The last button stands apart because its content differs:
 * thirty paragraphs, to see what a dialog does with more than fits.
 */
function Dialogs() {
  return (
    <div className="kit-row">
      {Object.entries(SURFACES).map(([name, props]) => (
        <ModalButton key={name} name={name} {...props}>
          <Reminder />
        </ModalButton>
      ))}
      <ModalButton name="Dialog with much text">
        {Array.from({ length: 30 }, (_, index) => (
          <p key={index}>Line {index + 1} of a text that is too long for the window.</p>
        ))}
      </ModalButton>
    </div>
  );
}

/**
 * A button with the dialog it opens. Callers may leave out open and onClose, since both come from
 * the state kept here, one for each button. The rest is spread onto the Modal before open, onClose
 * and ariaLabel; in that order an entry of SURFACES can't override the three that make the button
 * work.
 */
function ModalButton({ name, children, ...props }: Partial<ModalProps> & { name: string; children: ReactNode }) {
  const [open, setOpen] = useState(false);
  // Both the Modal and the Done button use it. A dialog with dismiss “explicit” depends on that
  // button as its way out.
  const close = () => setOpen(false);
  return (
    <>
      <Button variant="outline" onClick={() => setOpen(true)}>
        {name}
      </Button>
      <Modal {...props} open={open} onClose={close} ariaLabel={name}>
        <div className="floating-lines">
          <h2>{name}</h2>
          {children}
          <div className="kit-row">
            <Button onClick={close}>Done</Button>
          </div>
        </div>
      </Modal>
    </>
  );
}

/** A dialog from which everything else opens once more. */
function Reminder() {
  // Must be the value of an entry in NOTES, as the Select finds its label by it.
  const [song, setSong] = useState('cancion');
  const [asking, setAsking] = useState(false);
  // Confirming and refusing both just close the question: nothing is deleted here, so the reminder
  // can be asked about again and again.
  const answer = () => setAsking(false);
  return (
    <>
      <p>Choose what you want to be reminded of.</p>
      <Select aria-label="Note" options={NOTES} value={song} onChange={setSong} searchPlaceholder="Search notes" />
      <Tooltip label="Removes this reminder" shortcut="Del">
        <Button variant="subtle" size="sm" leftIcon="delete" onClick={() => setAsking(true)}>
          Delete
        </Button>
      </Tooltip>
      <ConfirmDialog
        open={asking}
        title="Delete this reminder?"
        message="The note itself stays."
        confirmLabel="Delete"
        cancelLabel="Keep"
        tone="danger"
        onConfirm={answer}
        onCancel={answer}
      >
        <Select aria-label="Which ones" options={TIMES} value="once" onChange={() => undefined} />
      </ConfirmDialog>
    </>
  );
}

/**
 * A single state says which question is asked, so the two ConfirmDialogs below can't be open
 * together. “plain” and “blocked” share the first one and differ in confirmDisabled alone: with
 * “blocked” the question is open, but its confirming button can't be used. Any answer sets the
 * state back to null.
 */
function Questions() {
  const [question, setQuestion] = useState<'plain' | 'danger' | 'blocked' | null>(null);
  // Three cases: undefined until the first answer, when no output is rendered; null for a refusal,
  // shown as “refused”; otherwise the text of the answer. Starting with null would show a refusal
  // nobody gave.
  const [profile, setProfile] = useState<string | null>();
  const close = () => setQuestion(null);
  // Waits for the answer before it touches the state, so an earlier answer stays on show while the
  // next question is open. The unreadable profile goes along even when profiles is empty, so “No
  // browser profile” still has one entry with a reason to explain.
  const ask = async (profiles: { id: string; label: string }[]) => {
    const unreadable = [{ id: 'guest', label: 'Guest', reason: 'It is locked while its browser runs.' }];
    setProfile(await askMediaConsent({ profiles, unreadable, hint: 'Sign in with a browser first, then try again.' }));
  };
  return (
    <div className="kit-row">
      <Button variant="outline" onClick={() => setQuestion('plain')}>
        A question
      </Button>
      <Button variant="outline" onClick={() => setQuestion('danger')}>
        Something that can’t be undone
      </Button>
      <Button variant="outline" onClick={() => setQuestion('blocked')}>
        Nothing to confirm yet
      </Button>
      <Button variant="outline" onClick={() => ask(PROFILES)}>
        Which browser profile?
      </Button>
      <Button variant="outline" onClick={() => ask([])}>
        No browser profile
      </Button>
      {profile !== undefined && <output>{profile ?? 'refused'}</output>}
      <ConfirmDialog
        open={question === 'plain' || question === 'blocked'}
        title="Move 3 notes to “Garden”?"
        message="Links to them keep working."
        confirmLabel="Move"
        cancelLabel="Cancel"
        icon={{ glyph: 'info' }}
        confirmDisabled={question === 'blocked'}
        onConfirm={close}
        onCancel={close}
      />
      <ConfirmDialog
        open={question === 'danger'}
        title="Delete the recording?"
        message="The transcript stays, but nobody can listen to this meeting again. This can’t be undone."
        confirmLabel="Delete recording"
        cancelLabel="Cancel"
        tone="danger"
        icon={{ glyph: 'delete', tone: 'danger' }}
        focusCancel
        onConfirm={close}
        onCancel={close}
      />
    </div>
  );
}

/**
 * Four Selects share the state time: “Time”, “Small”, “Disabled” and “Repeat”. Choosing “Every
 * day” in one of them sets “daily”, and all four show it. “Nothing chosen”, “Loading” and “Empty”
 * have a fixed value instead, so they keep their look whatever is chosen. “Repeat” draws its own
 * trigger: open becomes the button's active look, and the remaining trigger props must reach the
 * Button, or it would no longer act as the trigger.
 */
function Selects() {
  const [note, setNote] = useState('cancion');
  const [time, setTime] = useState('once');
  // An array, because this Select is multiple. Both are values from TAGS, in another order than
  // the options have there.
  const [tags, setTags] = useState<string[]>(['work', 'garden']);
  return (
    <div className="kit-row">
      <Select
        aria-label="Searchable"
        options={NOTES}
        value={note}
        onChange={setNote}
        searchPlaceholder="Search notes"
        emptyLabel={(query) => `No note is called “${query}”`}
      />
      <Select aria-label="Time" size="md" options={TIMES} value={time} onChange={setTime} />
      <Select aria-label="Small" size="xs" options={TIMES} value={time} onChange={setTime} />
      <Select aria-label="Tags" multiple options={TAGS} value={tags} onChange={setTags} placeholder="No tags" />
      <Select aria-label="Nothing chosen" options={TIMES} value="" onChange={setTime} placeholder="When?" />
      <Select
        aria-label="Loading"
        options={[]}
        value=""
        onChange={setTime}
        placeholder="Loading"
        loading
        loadingLabel="Looking for calendars"
      />
      <Select
        aria-label="Empty"
        options={[]}
        value=""
        onChange={setTime}
        placeholder="Empty"
        emptyLabel="There is nothing to choose"
      />
      <Select aria-label="Disabled" options={TIMES} value={time} onChange={setTime} disabled />
      <Select
        aria-label="Repeat"
        options={TIMES}
        value={time}
        onChange={setTime}
        renderTrigger={({ open, ...trigger }) => (
          <Button {...trigger} variant="chip" size="sm" active={open} rightIcon="expand_more">
            Repeat
          </Button>
        )}
      />
    </div>
  );
}

/**
 * Shows one ContextMenu that three places open: the icon button, the button at the side and a
 * right click in the text. They share one position, so there is one menu at a time, and its items
 * are the same wherever it was opened.
 */
function Menus() {
  // The 240 given to openAtAnchor below is the same number as the width of the ContextMenu. Change
  // them together, or the menu is placed for a width it doesn't have.
  const menu = useContextMenu();
  // The label of the item chosen last, written by menuItems through setDone. The output keeps it
  // after the menu has closed.
  const [done, setDone] = useState('');
  const [isPopoverOpen, setPopoverOpen] = useState(false);
  // Ties the Popover to its button, which is its sibling and not its parent. Without the ref on
  // that button the Popover would have no element to stand by.
  const popoverButton = useRef<HTMLButtonElement>(null);
  return (
    <div className="kit-row">
      <Tooltip label="More actions">
        <Button
          variant="outline"
          size="icon"
          leftIcon="more_horiz"
          aria-label="More actions"
          onClick={({ currentTarget }) => menu.openAtAnchor(currentTarget, 240)}
        />
      </Tooltip>
      <Button variant="outline" onClick={({ currentTarget }) => menu.openAtAnchor(currentTarget, 240, 'right')}>
        Menu at the side
      </Button>
      <div className="floating-click" onContextMenu={menu.openAtEvent}>
        Click here with the right button. <a href="#Kit">A link</a> has its own menu.
      </div>
      <Button ref={popoverButton} variant="outline" onClick={() => setPopoverOpen(true)}>
        Popover
      </Button>
      <Tooltip label="Record a voice note" shortcut="Ctrl ⇧ R">
        <Button variant="ghost" size="icon" leftIcon="mic" aria-label="Record" />
      </Tooltip>
      <output>{done}</output>
      <ContextMenu
        width={240}
        position={menu.position}
        onClose={menu.close}
        items={menuItems(setDone)}
        title="Kick-off, garden project"
        note="The recording is on this device only."
      />
      <Popover
        open={isPopoverOpen}
        onClose={() => setPopoverOpen(false)}
        anchorRef={popoverButton}
        ariaLabel="Popover"
        width={280}
      >
        <div className="floating-lines">
          <p>A popover holds whatever belongs to its button.</p>
          <Button size="sm" onClick={() => setPopoverOpen(false)}>
            Close
          </Button>
        </div>
      </Popover>
    </div>
  );
}

/**
 * The button and the shown value meet only in the imported module: the click passes nothing to the
 * hook directly. The request is printed as JSON to make its fields visible. The arrow function
 * around the opening call keeps the click event from being taken for an argument.
 */
function TranscriptionRequest() {
  const request = useTranscriptionSourceMenu();
  return (
    <div className="kit-row">
      <Button variant="outline" onClick={() => openTranscriptionSourceMenu()}>
        Ask without a note
      </Button>
      <code>{JSON.stringify(request)}</code>
    </div>
  );
}

/**
 * Builds the list anew at each render of Menus, with one example for each look: shortcut, hint,
 * tones, header, separators and a disabled item that gives its reason.
 */
function menuItems(onSelect: (done: string) => void): ContextMenuItem[] {
  // Choosing an item reports its label, not its id: “rename” hands “Rename” to the outer onSelect,
  // and Menus shows that word. The entries below spread this first and then add what is special to
  // them.
  const item = (id: string, label: string) => ({ id, label, onSelect: () => onSelect(label) });
  return [
    { ...item('copy', 'Copy'), icon: 'content_copy', shortcut: 'Ctrl C' },
    { ...item('rename', 'Rename'), icon: 'edit' },
    { type: 'separator' },
    { type: 'header', label: 'Recording' },
    { ...item('unlink', 'Unlink the recording'), icon: 'link_off', hint: '48 min' },
    { ...item('record', 'Record more'), icon: 'mic', disabled: true, reason: 'Another recording is running' },
    { ...item('summary', 'Summarize'), icon: 'auto_awesome', tone: 'ai' },
    { ...item('open', 'Open in a new window'), tone: 'primary' },
    { type: 'separator' },
    { ...item('delete', 'Delete'), icon: 'delete', tone: 'danger' },
  ];
}

/**
 * Examples that strain a list: accents, which a search typed without them may have to cope with, a
 * label much longer than the others, entries with and without meta, and one that is disabled.
 * “cancion” is the first choice in both Reminder and Selects, so renaming that value means
 * changing it there too. Standing below the components does no harm, as they read it when they
 * render, after the module has loaded.
 */
const NOTES: SelectOption[] = [
  { value: 'begin', label: 'Begin here' },
  { value: 'cancion', label: 'Canción de cuna', meta: '12' },
  { value: 'espana', label: 'España en otoño', meta: '3' },
  { value: 'garden', label: 'Kick-off, garden project', meta: '148' },
  { value: 'suitcase', label: 'Maleta para una semana' },
  { value: 'walden', label: 'Notes on Walden' },
  { value: 'budget', label: 'Presupuesto de la reforma de la casa de la playa' },
  { value: 'shell', label: 'Shell commands I keep forgetting' },
  { value: 'locked', label: 'Someone else’s note', disabled: true },
  { value: 'plan', label: 'Weekly plan', meta: '7' },
];

/**
 * “once” is the first choice in Selects and the fixed one in the question of Reminder, so it has
 * to stay among these values.
 */
const TIMES: SelectOption[] = [
  { value: 'once', label: 'Once' },
  { value: 'daily', label: 'Every day' },
  { value: 'weekly', label: 'Every week' },
];

/**
 * Selects starts with “garden” and “work” chosen, which leaves “home” as the one still to add.
 */
const TAGS: SelectOption[] = [
  { value: 'garden', label: 'garden' },
  { value: 'home', label: 'home' },
  { value: 'work', label: 'work' },
];

/**
 * Given to ask by “Which browser profile?”; the button after it passes an empty list instead.
 */
const PROFILES = [
  { id: 'home', label: 'Ana (home)' },
  { id: 'work', label: 'Ana (work)' },
];
