/** Instructions for particular tasks that come with the app, as files "SKILL.md". None does yet. */

interface Skill {
  readonly name: string;
  readonly description: string;
  readonly instructions: string;
}

type ParsedSkill = { readonly skill: Skill; readonly error: null } | { readonly skill: null; readonly error: string };

function parseSkillFile(path: string, text: string): ParsedSkill {
  const label = path.split('/').at(-1) ?? path;
  const fail = (error: string) => ({ skill: null, error: `${label}: ${error}` });
  const parts = /^---[ \t]*\r?\n([^]*?)\r?\n---[ \t]*(?:\r?\n([^]*))?$/.exec(text);
  if (!parts) return fail('missing frontmatter block');
  const [, head = '', body = ''] = parts;
  const [name, description] = [valueOf(head, 'name'), valueOf(head, 'description')];
  if (!name) return fail('frontmatter requires a name');
  if (!description) return fail('frontmatter requires a description');
  if (body.trim() === '') return fail('skill body is empty');
  return { skill: { name, description, instructions: body.trim() }, error: null };
}

function valueOf(head: string, key: string): string {
  const line = head.split(/\r?\n/).find((each) => each.startsWith(`${key}:`)) ?? '';
  const value = line.slice(key.length + 1).trim();
  return /^(["'])([^]*)\1$/.exec(value)?.[2]?.trim() ?? value;
}

/** Reads the skills from their files, by name, with the errors of those that can't be read. */
function readSkills(files: Readonly<Record<string, string>>) {
  const skills = new Map<string, Skill>();
  const errors: string[] = [];
  for (const [path, text] of Object.entries(files)) {
    const { skill, error } = parseSkillFile(path, text);
    if (!skill) errors.push(error);
    else if (skills.has(skill.name)) errors.push(`${path}: duplicate skill name "${skill.name}"`);
    else skills.set(skill.name, skill);
  }
  return { skills, errors };
}

const { skills } = readSkills({});

export function listSkills(): Pick<Skill, 'name' | 'description'>[] {
  return [...skills.values()]
    .map(({ name, description }) => ({ name, description }))
    .toSorted((a, b) => a.name.localeCompare(b.name));
}

export function getSkill(name: string): Skill | null {
  return skills.get(name.trim()) ?? null;
}
