/** Numbers as people write them, and times as people tell them, in the language that is chosen. */
import { useState } from 'react';
import { intlLocale } from '@/foundation/i18n/locales';
import {
  formatCrmDateTime,
  formatLocaleNumber,
  formatRelativeTime,
  parseLocaleNumber,
} from '@/foundation/i18n/number-date-labels';
import { useSettingsStore } from '@/foundation/settings/settings-store';

const HOUR_MS = 3_600_000;
/**
 * In hours, negative for the past: -0.5 is half an hour ago, and -10_000 is about 417 days ago.
 */
const HOURS_FROM_NOW = [0, -0.5, -3, -24, -72, -1000, -10_000, 3, 24, 72];

export default function NumbersPage() {
  const language = useSettingsStore(({ uiLanguage }) => uiLanguage);
  const [written, setWritten] = useState('');
  // React calls `Date.now` once, at the first render. The times in the table therefore stay put
  // while somebody types in the field above.
  const [opened] = useState(Date.now);
  // Null when the text cannot be read as a number. Leaving the field then keeps the text as it was
  // written, and “No number” is shown unless the field is blank.
  const number = parseLocaleNumber(written);
  return (
    <>
      <h2>Numbers and times</h2>
      <p>Write a number with a comma or a point. When you leave the field, it is written anew and stays the same.</p>
      <div className="fields">
        <label>
          Number
          <input
            inputMode="decimal"
            value={written}
            onChange={({ target }) => setWritten(target.value)}
            onBlur={() => number !== null && setWritten(formatLocaleNumber(number, intlLocale(language)))}
          />
        </label>
        <label>
          Read as
          <output>{number ?? (written.trim() && 'No number')}</output>
        </label>
      </div>
      <table aria-label="Times">
        <tbody>
          {HOURS_FROM_NOW.map((hours) => {
            // For -3 hours this is `opened` less 10_800_000 ms, given to both formatters as the
            // same ISO string.
            const time = new Date(opened + hours * HOUR_MS).toISOString();
            return (
              <tr key={hours}>
                <td>{formatCrmDateTime(time, language)}</td>
                <td>{formatRelativeTime(time, language)}</td>
              </tr>
            );
          })}
        </tbody>
      </table>
    </>
  );
}
