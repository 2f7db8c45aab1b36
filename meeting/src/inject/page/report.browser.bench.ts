/** Reading a crowded page, which happens while a phone also carries the call: 30 ms at the 95th percentile at most. */
import { bench } from 'vitest';
import { report } from './report';

const people = Array.from({ length: 2_000 }, (_, index) => {
  const button = document.createElement('button');
  button.textContent = `Person ${index}`;
  button.setAttribute('aria-label', `More options for person ${index}`);
  return button;
});
document.body.append(...people);
let said = 0;

bench('read a page of 2,000 buttons', () => {
  said += 1;
  people[said % people.length]!.textContent = `Speaking ${said}`;
  report(true);
});
