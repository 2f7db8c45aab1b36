/** Every text in English and Spanish, side by side, to be found by its key or its words. */
import { useState } from 'react';
import { dictionaries } from '@/foundation/i18n/dictionaries';
import '@/workspace/translate';

/**
 * Builds a table from the two dictionaries and filters it anew at each keystroke. The rows come
 * from the English dictionary, so its keys decide what is listed and in which order.
 */
export default function TextsPage() {
  const [words, setWords] = useState('');
  // Spaces around the words and their case do not matter. An empty search is part of every text,
  // so it lists the whole table.
  const wanted = words.trim().toLowerCase();
  // One match in the key, the English or the Spanish is enough. A key without Spanish keeps its
  // row, with an empty cell.
  const found = [...dictionaries.en]
    .map(([key, english]) => [key, english, dictionaries.es.get(key) ?? ''])
    .filter((texts) => texts.some((text) => text.toLowerCase().includes(wanted)));
  return (
    <>
      <h2>Texts</h2>
      <p>
        {found.length} of {dictionaries.en.size} texts
      </p>
      <input
        type="search"
        aria-label="Find a text"
        placeholder="A key or some words"
        value={words}
        onChange={({ target }) => setWords(target.value)}
      />
      <table>
        <thead>
          <tr>
            <th>Key</th>
            <th>English</th>
            <th>Spanish</th>
          </tr>
        </thead>
        <tbody>
          {found.map(([key, english, spanish]) => (
            <tr key={key}>
              <td>{key}</td>
              <td lang="en">{english}</td>
              <td lang="es">{spanish}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </>
  );
}
