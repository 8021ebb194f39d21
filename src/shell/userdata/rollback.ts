// Maintenance command that the application never runs: moves a user-data folder back to where it was before. node
// build/core/rollback-user-data.mjs <user-data folder>
import { createFsProbe } from './folder-probe.ts';
import { rollbackUserDataSync } from './move-user-data.ts';

const [, , folder = ''] = process.argv;
const result = rollbackUserDataSync(folder, createFsProbe());
console.log(JSON.stringify(result));
process.exitCode = result.ok ? 0 : 1;
