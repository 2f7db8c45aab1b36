/** What each microphone gives, whether the page may listen, and how many are still open: one that is forgotten leaves its light on. */
import { useEffect, useState } from 'react';
import { Button } from '@/ui/Button';
import { Radio } from '@/ui/Choice';
import { type PretendedMicrophones, type PretendedSound, SOUNDS } from '../../../testing/recording/microphones';

const DIES_AFTER_MS = 5000;
const PERMISSIONS = ['granted', 'denied', 'asks'] as const;

export function Sounds({ microphones }: { readonly microphones: PretendedMicrophones }) {
  const [open, setOpen] = useState<readonly string[]>([]);
  const [permission, setPermission] = useState<(typeof PERMISSIONS)[number]>('granted');
  const [, setSounds] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setOpen(microphones.open()), 250);
    return () => clearInterval(timer);
  }, [microphones]);
  const add = () => microphones.add(`Microphone ${microphones.all().length + 1}`, SOUNDS['spoken numbers']);
  return (
    <>
      {microphones.all().map(({ id, name, sound, give, dieAfter }) => (
        <fieldset key={id} className="buttons">
          <legend>{name}</legend>
          {Object.entries(SOUNDS).map(([label, next]) => (
            <Radio
              key={label}
              name={`sound of ${id}`}
              label={label}
              checked={isSame(sound, next)}
              onChange={() => {
                give(next);
                setSounds((changes) => changes + 1);
              }}
            />
          ))}
          <Button variant="outline" size="sm" onClick={() => dieAfter(DIES_AFTER_MS)}>
            Die five seconds after it opens
          </Button>
        </fieldset>
      ))}
      <div className="buttons">
        <Button variant="outline" size="sm" onClick={add}>
          Add a microphone
        </Button>
        <output aria-label="Open microphones">
          {open.length} open{open.length > 0 && `: ${open.join(', ')}`}
        </output>
      </div>
      <fieldset className="buttons">
        <legend>The page may listen</legend>
        {PERMISSIONS.map((name) => (
          <Radio
            key={name}
            name="permission"
            label={name}
            checked={name === permission}
            onChange={() => {
              setPermission(name);
              microphones.setPermission(name);
            }}
          />
        ))}
      </fieldset>
    </>
  );
}

function isSame(one: PretendedSound, other: PretendedSound): boolean {
  return one.speech === other.speech && one.decibels === other.decibels;
}
