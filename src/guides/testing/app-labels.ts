import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

const NOT_OF_THE_SCREENS = /^(guides(?!.ko-ebooks)|church)[\\/]|\.test\.|testing/;
const TEXT = /'([^'\n]*)'|"([^"\n]*)"|`([^`\n]*)`|>\s*([^<>{}\n]+?)\s*</g;

/** Tells whether an edition's code holds a text whole. A number in it may be filled in. */
export function readAppLabels({ church = false } = {}): (label: string) => boolean {
  const labels = new Set<string>();
  for (const name of readdirSync('src', { recursive: true, encoding: 'utf8' })) {
    if (!/\.tsx?$/.test(name) || NOT_OF_THE_SCREENS.test(name)) continue;
    if (!church && name.includes('church-')) continue;
    for (const found of readFileSync(join('src', name), 'utf8').matchAll(TEXT))
      labels.add(
        found
          .slice(1)
          .join('')
          .replace(/\$\{[^}]*\}/g, '#'),
      );
  }
  return (label) => labels.has(label) || labels.has(label.replace(/\d+/g, '#'));
}

/** What a text names in square brackets, links, marks and the dialect's own brackets apart. */
export const controlsIn = (text: string) =>
  [...text.matchAll(/\[([^[\]"{^! ][^[\]]*)\](?!\()/g)].map(([, label]) => label!);
