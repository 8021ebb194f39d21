// Removes the values of fields whose names suggest a secret or a person. A name also matches at the end of a longer
// one.
const { raw } = String;

const PERSON_KEYS = [
  '(?:full|display|nick|user|real)_?name',
  raw`\biphone_?number`,
  raw`(?<!\bi)phone(?:_?number)?`,
  'birth(?:_?date|day)?',
].join('|');
const SECRET_NAMES = `passw(?:or)?d|secret|token|api[_-]?key|authorization|session(?:[_-]?id)?|auth|${PERSON_KEYS}`;
const LATE_PERSON_KEYS = [
  'birth_?day',
  '(?:owner|author|contact|sender|receiver)_?(?:name|e?mail|phone)',
  'contact',
  raw`(?<![a-z0-9])dob\b`,
].join('|');

const IS = raw`[ \t]*[:=][ \t]*(?![ \t])`;
const VALUE_END = raw`(?=[\s,;}&)\]]|$)`;
const NEXT_QUERY_FIELD = raw`&[\w.-]+=`;
const NO_PLACEHOLDER = raw`(?!(?:Bearer[ \t]+)?["']?<(?:token|secret|jwt)>["']?(?:[\n,;}]|${NEXT_QUERY_FIELD}|$))`;

// The alternatives in these patterns never match the same text, so that a search can't become extremely slow.
const ESCAPED = raw`(?<escaped>\\(?<quote>["']))(?:\\\\\\\k<quote>|\\\\|\\(?!\k<quote>)[^\\\n]|[^\\\n]){0,256}\k<escaped>`;
const QUOTED = raw`(?<opening>["'])(?:\\.|(?!\k<opening>)[^\\\n]){0,256}\k<opening>`;
const QUOTED_FORMS = raw`(?:${ESCAPED}|${QUOTED})${VALUE_END}|\\?["'][^\n]*`;
const ALL_FORMS = raw`${QUOTED_FORMS}|(?:(?!${NEXT_QUERY_FIELD})[^\n,;}])+`;

const fieldRule = (names: string, forms: string) =>
  new RegExp(raw`(?<head>(?:${names})\\?["']?${IS})${NO_PLACEHOLDER}(?:${forms})`, 'gi');

export const SECRET_QUOTED_FIELD = fieldRule(SECRET_NAMES, QUOTED_FORMS);
export const SECRET_FIELD = fieldRule(SECRET_NAMES, ALL_FORMS);
export const LATE_FIELD = fieldRule(LATE_PERSON_KEYS, ALL_FORMS);

/** Matches a field inside JSON text that was escaped at least three times. */
export const SECRET_DEEP_FIELD = new RegExp(
  [
    raw`(?<head>(?:${SECRET_NAMES}|${LATE_PERSON_KEYS})(?<run>\\{2,7}["'])${IS})`,
    raw`(?:(?<opening>\k<run>)(?:(?!\k<run>)\\{0,15}[^\\\n]){0,256}\k<run>${VALUE_END}`,
    raw`|[\\"'][^\n]*|[^\n,;}]+)`,
  ].join(''),
  'gi',
);

/** Replaces the values of fields. Names are kept, and so are the quotes around a value. */
export function wipeFields(text: string, rule: RegExp): string {
  return text.replace(rule, (...match) => {
    const { head, escaped, opening } = match.at(-1);
    const quote = escaped ?? opening ?? '';
    return `${head}${quote}<secret>${quote}`;
  });
}
