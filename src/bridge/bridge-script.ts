import { readFileSync } from 'node:fs';

/** The script that each window runs before the page's own scripts. The build puts it beside the core's programs. */
export function readBridgeScript(): string {
  return readFileSync(new URL('./page-script.js', import.meta.url), 'utf8');
}
