// npm run stand-in: starts the application against the stand-in for its servers, on a data folder that lasts as long as
// the stand-in's accounts do: for this one run. Arguments go to the application.
import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { setUp } from './setup.mjs';

await setUp();
// It needs the packages that the set-up installs.
const { loadAppModules } = await import('./app-modules.mjs');
const { startStandIn } = await loadAppModules("export * from './test/fixtures/stand-in/stand-in.ts';");

// The church edition takes marks and signed links only over https. A browser warns of the certificate at the sign-in.
const standIn = await startStandIn({ https: process.env.QX_FLAVOR === 'church' });
standIn.auth.onMail = ({ email, link }) => console.error(`mail to ${email}: ${link}`);
console.error(`The stand-in listens at ${standIn.baseUrl}. Its mails are printed here.`);

const folder = mkdtempSync(join(tmpdir(), 'stand-in-data-'));
process.on('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
// A process of its own: Node reads which certificates to trust only when it starts.
const args = [
  fileURLToPath(new URL('start.mjs', import.meta.url)),
  `--qx-user-data-dir=${folder}`,
  ...process.argv.slice(2),
];
const app = spawn(process.execPath, args, { env: { ...process.env, ...standIn.env }, stdio: 'inherit' });
// Ctrl-C reaches both, and the application quits in its own time.
process.on('SIGINT', () => {});
process.on('SIGTERM', () => app.kill());
app.on('exit', (code) => {
  standIn.close();
  process.exit(code ?? 1);
});
