/*
 * Drives the select in a browser through its three ways of use: searching a long list, moving with
 * the keyboard alone, and choosing several values. All tests use one list with accented names and
 * a disabled entry at the end, so that each way of reaching an item also shows that the disabled
 * one is passed over. What was chosen is read from the change callback or from the text on the
 * button.
 */
import { show } from '@dev/testing/show';
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Select, type SelectOption } from './Select';

const names = ['Canción', 'España', 'Árbol', 'Notes', 'Plan', 'Shell', 'Walden', 'Zoo', 'Locked'];
const options: SelectOption[] = names.map((label) => ({ value: label, label, disabled: label === 'Locked' }));
const trigger = page.getByRole('button', { name: 'Note' });
/**
 * The prefix matches plain, radio and checkbox items alike, and reading only the label leaves out
 * the text of the check icon.
 */
const items = () => [...document.querySelectorAll('[role^="menuitem"] .qv-menu-label')].map((item) => item.textContent);
const press = (keys: string) => userEvent.keyboard(keys);

test('a long list is searched without capitals and accents, and Enter takes the first', async () => {
  const onChange = vi.fn();
  show(
    <Select
      aria-label="Note"
      options={options}
      value="Plan"
      onChange={onChange}
      emptyLabel={(query) => `No ${query}`}
    />,
  );
  await trigger.click();
  const search = page.getByRole('textbox');
  await expect.element(search).toHaveFocus();
  // The ó is found by a plain o, but ñ is a letter of its own: "espana" finds nothing. A disabled
  // item is still found, as "l" shows, and the order of the list is kept.
  for (const [query, found] of [
    ['cancion', ['Canción']],
    ['espana', []],
    ['ESPAÑA', ['España']],
    ['l', ['Árbol', 'Plan', 'Shell', 'Walden', 'Locked']],
  ] as const) {
    await search.fill(query);
    await expect.poll(items).toEqual(found);
    if (found.length === 0) await expect.element(page.getByText(`No ${query}`)).toBeVisible();
  }
  // The only match is disabled, so Enter takes nothing, and the search stays open for the next
  // query.
  await search.fill('locked');
  await press('{Enter}');
  expect(onChange).not.toHaveBeenCalled();
  await search.fill('zo');
  await press('{Enter}');
  expect(onChange).toHaveBeenCalledExactlyOnceWith('Zoo');
  await expect.element(trigger).toHaveFocus();
});

test('the keyboard goes round in the list, and Tab leads on from the button', async () => {
  const onChange = vi.fn();
  show(
    <>
      <Select aria-label="Note" options={options} value="Notes" onChange={onChange} searchable={false} />
      <button type="button">Next</button>
    </>,
  );
  await trigger.click();
  const places = [document.activeElement?.textContent];
  for (const key of ['{ArrowDown}', '{End}', '{ArrowDown}', '{ArrowUp}', '{Home}']) {
    await press(key);
    places.push(document.activeElement?.textContent);
  }
  // End stops at Zoo, because Locked can't be chosen. From there down leads round to Canción, and
  // up leads back to Zoo.
  expect(places).toEqual(['Notescheck', 'Plan', 'Zoo', 'Canción', 'Zoo', 'Canción']);
  await press('{Tab}');
  await expect.element(page.getByRole('button', { name: 'Next' })).toHaveFocus();

  // The menu opens at Notes, the chosen value, and taking it again closes the menu without a call.
  // Had it opened at Zoo, there would have been one.
  await press('{Shift>}{Tab}{/Shift}{ArrowUp}{Enter}');
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument();
  expect(onChange).not.toHaveBeenCalled();
});

test('several choices keep the menu open, and the button names them in the order of the list', async () => {
  function Tags() {
    const [tags, setTags] = useState(['Walden']);
    return <Select aria-label="Note" multiple options={options} value={tags} onChange={setTags} placeholder="None" />;
  }
  show(<Tags />);
  await trigger.click();
  // From the search field, the arrow leads to the last one that can be chosen.
  await press('{ArrowUp}');
  await expect.element(page.getByRole('menuitemcheckbox', { name: 'Zoo' })).toHaveFocus();
  await page.getByRole('menuitemcheckbox', { name: 'Canción' }).click();
  // Walden was chosen first, yet Canción stands before it, as in the list.
  await expect.element(trigger).toHaveTextContent('Canción, Walden');
  await page.getByRole('menuitemcheckbox', { name: 'Canción' }).click();
  // Both clicks find their items without the button being pressed again, so the menu has stayed
  // open.
  await page.getByRole('menuitemcheckbox', { name: 'Walden' }).click();
  await expect.element(trigger).toHaveTextContent('None');
});
