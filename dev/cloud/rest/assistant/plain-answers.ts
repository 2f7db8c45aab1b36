/** What a played model says when it is asked for one thing, without a conversation. */

export function plainAnswer(system: string, asked: string): string {
  if (system === 'You assign tag colors.') return newColor(asked);
  if (system.startsWith('You are an editorial assistant')) return inSections(asked);
  return asked.startsWith('LANGUAGE: es') ? ' y luego volvimos a casa' : ' and then we went home';
}

const COLORS = ['#DB2777', '#0D9488', '#CA8A04', '#7C3AED'];

/** As a model says it that was told to give nothing else. */
function newColor(asked: string): string {
  const color = COLORS.find((each) => !asked.toUpperCase().includes(each)) ?? COLORS[0];
  return `Sure! ${color}.`;
}

/** More than these, and a small model forgets the rest. */
const MOST_SECTIONS = 5;

/** A section for each paragraph of a transcript, the first of which needs no heading. */
function inSections(asked: string): string {
  const [, transcript = ''] = asked.split('Transcript:\n\n');
  const sections = transcript
    .split(/\n{2,}/)
    .slice(0, MOST_SECTIONS)
    .map((content, index) => ({ heading: index > 0 ? `Part ${index}` : '', content }));
  return `Here it is:\n${JSON.stringify({ title: 'What was said', sections, corrections: [] })}`;
}
