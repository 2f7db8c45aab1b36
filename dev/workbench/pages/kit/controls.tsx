/** The colours of the skin, and what of the kit stands on the page itself: buttons, choices, spinners and small marks. */
import { ICONS } from '@quenvarlis/design-tokens';
import { type ReactNode, useState } from 'react';
import { Button, type ButtonProps } from '@/ui/Button';
import { Checkbox, Radio } from '@/ui/Choice';
import { Icon } from '@/ui/Icon';
import { IconTile, type IconTileProps } from '@/ui/IconTile';
import { NumberField } from '@/ui/NumberField';
import { SegmentedControl } from '@/ui/SegmentedControl';
import { ShortcutKeys } from '@/ui/ShortcutKeys';
import { Slider } from '@/ui/Slider';
import { Spinner, type SpinnerProps } from '@/ui/Spinner';
import { Switch } from '@/ui/Switch';
import './controls.css';

export default function ControlPieces() {
  return (
    <>
      <h3>Colours</h3>
      <Colors />
      <h3>Buttons</h3>
      <Buttons />
      <h3>Choices</h3>
      <Choices />
      <h3>Spinners</h3>
      <Spinners />
      <h3>Tiles and keys</h3>
      <Marks />
      <h3>Icons</h3>
      <Icons />
    </>
  );
}

const GROUNDS = ['bg', 'surface', 'sunken', 'raised'];
const TEXTS = ['fg', 'fg-muted', 'fg-faint', 'accent', 'ai'];
const STATUSES = ['status-ok', 'status-run', 'status-warn', 'status-err', 'status-idle'];

function Colors() {
  return (
    <div className="kit-grounds">
      {GROUNDS.map((ground) => (
        <div key={ground} style={{ background: `var(--${ground})` }}>
          {[...TEXTS, ...STATUSES].map((text) => (
            <span key={text} style={{ color: `var(--${text})` }}>
              {text === 'fg' ? `fg on ${ground}` : text}
            </span>
          ))}
        </div>
      ))}
    </div>
  );
}

const VARIANTS = ['primary', 'outline', 'subtle', 'ghost', 'pill', 'chip', 'ai', 'danger'] as const;
const SIZES = ['xs', 'sm', 'md', 'lg'] as const;
const STATES: Readonly<Record<string, ButtonProps>> = {
  Plain: { children: 'Save note' },
  'With icon': { children: 'Record', leftIcon: 'mic' },
  Active: { children: 'Filter', active: true, rightIcon: 'expand_more' },
  Busy: { children: 'Saving', loading: true },
  Disabled: { children: 'Save note', disabled: true },
  'Icon only': { size: 'icon', leftIcon: 'edit', title: 'Edit' },
};

function Buttons() {
  return (
    <>
      <table className="kit-table">
        <thead>
          <tr>
            <td />
            {Object.keys(STATES).map((state) => (
              <th key={state}>{state}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {VARIANTS.map((variant) => (
            <tr key={variant}>
              <th>{variant}</th>
              {Object.entries(STATES).map(([state, props]) => (
                <td key={state}>
                  <Button variant={variant} {...props} />
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
      <Row>
        {SIZES.map((size) => (
          <Button key={size} size={size} leftIcon="add">
            Size {size}
          </Button>
        ))}
        <Button variant="outline" size="icon" leftIcon="more_horiz" title="More" />
        <Button variant="outline" size="icon-xs" leftIcon="close" title="Close" />
      </Row>
    </>
  );
}

function Choices() {
  const [tasks, setTasks] = useState([true, false, false]);
  const [when, setWhen] = useState('Tomorrow');
  const [shape, setShape] = useState('list');
  const [isOn, setOn] = useState(true);
  const [litres, setLitres] = useState<number | null>(2.5);
  const done = tasks.filter(Boolean).length;
  return (
    <div className="kit-columns">
      <fieldset>
        <legend>Several</legend>
        <Checkbox
          label="All tasks"
          checked={done === tasks.length}
          indeterminate={done > 0 && done < tasks.length}
          onChange={(checked) => setTasks(tasks.map(() => checked))}
        />
        {['Water the tomatoes', 'Call the carpenter', 'Book the train'].map((task, index) => (
          <Checkbox
            key={task}
            className="kit-indented"
            label={task}
            checked={tasks[index] ?? false}
            onChange={(checked) => setTasks(tasks.with(index, checked))}
          />
        ))}
      </fieldset>
      <fieldset>
        <legend>One</legend>
        {['Today', 'Tomorrow', 'Next week'].map((day) => (
          <Radio key={day} name="kit-when" label={day} checked={day === when} onChange={() => setWhen(day)} />
        ))}
      </fieldset>
      <fieldset>
        <legend>On or off, and a number</legend>
        <Switch aria-label="Water by itself" checked={isOn} onChange={setOn} />
        <Switch aria-label="Out of reach" checked disabled onChange={setOn} />
        <NumberField
          label="Litres a day"
          locale="en"
          min={0}
          max={10}
          step={0.5}
          value={litres}
          onChange={setLitres}
          help="Up to 10. The arrow keys add half a litre."
          error={litres === null ? 'Without water nothing grows.' : undefined}
        />
      </fieldset>
      <fieldset>
        <legend>One, all in sight</legend>
        {(['tonal', 'track'] as const).map((appearance) => (
          <SegmentedControl
            key={appearance}
            label="Show as"
            appearance={appearance}
            value={shape}
            onChange={setShape}
            items={[
              { value: 'list', label: 'List', icon: 'list' },
              { value: 'pictures', label: 'Pictures', icon: 'image' },
              { value: 'board', label: 'Board', disabled: true },
            ]}
          />
        ))}
      </fieldset>
      <fieldset>
        <legend>On a scale</legend>
        <Slider aria-label="Zoom" min={1} max={4} step={0.05} defaultValue={2} />
        <Slider aria-label="Zoom" disabled />
      </fieldset>
      <fieldset>
        <legend>Disabled</legend>
        <Checkbox label="Empty" checked={false} disabled />
        <Checkbox label="Checked" checked disabled />
        <Radio label="Empty" checked={false} disabled />
        <Radio label="Chosen" checked disabled />
      </fieldset>
      <fieldset>
        <legend>Without a label</legend>
        <Row>
          <Checkbox aria-label="Checked" checked />
          <Checkbox aria-label="Partly" checked={false} indeterminate />
          <Radio aria-label="Chosen" checked />
        </Row>
      </fieldset>
    </div>
  );
}

const TONES = ['current', 'idle', 'running', 'paused', 'completed', 'failed'] as const satisfies SpinnerProps['tone'][];

function Spinners() {
  return (
    <Row>
      {SIZES.map((size) => (
        <Spinner key={size} size={size} />
      ))}
      {TONES.map((tone) => (
        <span key={tone} className="kit-named">
          <Spinner size="sm" tone={tone} />
          {tone}
        </span>
      ))}
    </Row>
  );
}

const TILES: readonly IconTileProps[] = [
  { icon: 'edit' },
  { icon: 'settings', tone: 'neutral' },
  { icon: 'check', tone: 'success' },
  { icon: 'warning', tone: 'warning' },
  { icon: 'delete', tone: 'danger' },
  { icon: 'auto_awesome', tone: 'ai' },
  { icon: 'mic', size: 'sm' },
  { icon: 'mic', size: 'lg' },
];

function Marks() {
  return (
    <>
      <Row>
        {TILES.map((tile) => (
          <IconTile key={`${tile.icon} ${tile.size}`} {...tile} />
        ))}
      </Row>
      <Row>
        <ShortcutKeys>Ctrl K</ShortcutKeys>
        <ShortcutKeys size="md">Ctrl Shift P</ShortcutKeys>
        <ShortcutKeys size="md" tone="error">
          Ctrl W
        </ShortcutKeys>
        <span className="qv-tooltip kit-bubble">
          Search <ShortcutKeys tone="inverse">Ctrl K</ShortcutKeys>
        </span>
      </Row>
    </>
  );
}

function Icons() {
  return (
    <ul className="kit-icons">
      {ICONS.map((icon) => (
        <li key={icon}>
          <Icon name={icon} />
          {icon}
        </li>
      ))}
    </ul>
  );
}

function Row({ children }: { readonly children: ReactNode }) {
  return <div className="kit-row">{children}</div>;
}
