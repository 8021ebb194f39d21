// npm run stand-in: starts the application with a stand-in for its servers. Accounts and data folder exist only for
// this run. Arguments are passed to the application.
import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { setUp } from './setup.mjs';

await setUp();
// Imported only now, since the set-up installs the packages that this needs.
const { loadAppModules } = await import('./app-modules.mjs');
const { startStandIn } = await loadAppModules("export * from './test/fixtures/stand-in/stand-in.ts';");

// The church edition accepts marks and signed links only over https. At the sign-in the browser warns about the
// certificate.
const standIn = await startStandIn({ https: process.env.QX_FLAVOR === 'church' });
standIn.auth.onMail = ({ email, link }) => console.error(`mail to ${email}: ${link}`);
console.error(`The stand-in listens at ${standIn.baseUrl}. Its mails are printed here.`);

const folder = mkdtempSync(join(tmpdir(), 'stand-in-data-'));
process.on('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
// Starts a new process, since Node reads the trusted certificates only at its start.
const args = [
  fileURLToPath(new URL('start.mjs', import.meta.url)),
  `--qx-user-data-dir=${folder}`,
  ...process.argv.slice(2),
];
const app = spawn(process.execPath, args, { env: { ...process.env, ...standIn.env }, stdio: 'inherit' });
// Ctrl-C also reaches the application, so this process waits until it has quit.
process.on('SIGINT', () => {});
process.on('SIGTERM', () => app.kill());
app.on('exit', (code) => {
  standIn.close();
  process.exit(code ?? 1);
});
