/** The id of a flow's stage that came without one: "Negociación" gives "negociacion". Empty for what holds no letter or digit. */
export function stageIdSlug(name: unknown): string {
  return (typeof name === 'string' ? name.trim() : '')
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-z\d]+/g, '_')
    .replace(/^_+|_+$/g, '')
    .slice(0, LONGEST_STAGE_ID);
}

export const LONGEST_STAGE_ID = 32;
