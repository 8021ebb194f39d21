import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { veilBehindDialogs } from '../page/dialog-veil.ts';
import { showMenus } from '../page/menu.ts';
import type { PageSetup, Shortcut } from '../page/messages.ts';
import { keepStorage } from '../page/storage.ts';
import { connectPage } from '../page/transport.ts';
import { guardWindow } from '../page/window.ts';

/** The message encoding on both sides. It keeps `undefined` apart from null, and bytes as bytes. */
export const PACKING = { structuredClone: true, moreTypes: true, copyBuffers: true };

let packerScript = '';

/** The encoder as script text. It also works under a content policy that forbids creating code from text. */
function readPackerScript(): string {
  if (packerScript === '') {
    const folder = dirname(createRequire(import.meta.url).resolve('msgpackr/index-no-eval'));
    packerScript = readFileSync(join(folder, 'index-no-eval.min.js'), 'utf8');
  }
  return packerScript;
}

interface DocumentHead {
  setup: PageSetup;
  /** A script that can use the constant `transport`. */
  bridge?: string;
  isWindow: boolean;
  shortcuts?: Shortcut[];
  /** The page's local storage. */
  kept?: Readonly<Record<string, string>>;
}

/** The first script of every document. Only the bridge script can use the connection to the core. */
export function writeDocumentHead(wanted: DocumentHead): string {
  const { setup, bridge = '', isWindow, shortcuts = [], kept = {} } = wanted;
  const guard = `(${keepStorage})(link, ${JSON.stringify(kept)});(${showMenus})(link);(${guardWindow})(link, ${setup.platform === 'darwin'}, ${JSON.stringify(shortcuts)});(${veilBehindDialogs})(link);`;
  const script = `(() => {
const { Packr } = (() => { const exports = {}, module = { exports };
${readPackerScript()}
return exports; })();
const packer = new Packr(${JSON.stringify(PACKING)});
const link = (${connectPage})(packer, ${JSON.stringify(setup)});
${isWindow ? guard : ''}
const { transport } = link;
${bridge}
})();`;
  // Text inside the script must not contain anything that looks like the script's end.
  const safe = script.replaceAll(/<(?=\/script|!--)/gi, '\\x3C');
  return `<meta name="google" content="notranslate"><script>${safe}</script>`;
}
