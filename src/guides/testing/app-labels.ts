import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { backTo } from '#shared/ko-earlier.ts';

const NOT_OF_THE_SCREENS = /^(guides(?!.ko-ebooks)|church)[\\/]|\.test\.|testing/;
const TEXT = /'([^'\n]*)'|"([^"\n]*)"|`([^`\n]*)`|>\s*([^<>{}\n]+?)\s*</g;

/** Returns a function that tells whether an edition's code contains a given text. Numbers in it may be placeholders. */
export function readAppLabels({ church = false } = {}): (label: string) => boolean {
  const labels = new Set<string>();
  for (const name of readdirSync('src', { recursive: true, encoding: 'utf8' })) {
    if (!/\.tsx?$/.test(name) || NOT_OF_THE_SCREENS.test(name)) continue;
    if (!church && name.includes('church-')) continue;
    const code = readFileSync(join('src', name), 'utf8');
    for (const [, what] of code.matchAll(/\bbackTo\('([^']+)'\)/g)) labels.add(backTo(what!));
    for (const found of code.matchAll(TEXT))
      labels.add(
        found
          .slice(1)
          .join('')
          .replace(/\$\{[^}]*\}/g, '#'),
      );
  }
  return (label) => labels.has(label) || labels.has(label.replace(/\d+/g, '#'));
}

/**
 * Returns the controls that a text names in square brackets. Links, footnotes and other uses of brackets are ignored.
 */
export const controlsIn = (text: string) =>
  [...text.matchAll(/\[([^[\]"{^! ][^[\]]*)\](?!\()/g)].map(([, label]) => label!);
