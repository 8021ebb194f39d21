// npm run stand-in: starts the application against the stand-in for its servers, on a data folder that lasts as long as
// the stand-in's accounts do: for this one run. Arguments go to the application.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setUp } from './setup.mjs';

await setUp();
// It needs the packages that the set-up installs.
const { loadAppModules } = await import('./app-modules.mjs');
const { startStandIn } = await loadAppModules("export * from './test/fixtures/stand-in/stand-in.ts';");

const standIn = await startStandIn();
standIn.auth.onMail = ({ email, link }) => console.error(`mail to ${email}: ${link}`);
console.error(`The stand-in listens at ${standIn.baseUrl}. Its mails are printed here.`);

const folder = mkdtempSync(join(tmpdir(), 'stand-in-data-'));
process.on('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
Object.assign(process.env, standIn.env);
process.argv.push(`--qx-user-data-dir=${folder}`);
await import('./start.mjs');
