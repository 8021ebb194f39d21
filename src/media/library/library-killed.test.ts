import { spawn } from 'node:child_process';
import { createHash, randomInt } from 'node:crypto';
import { once } from 'node:events';
import * as fs from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { projectFile } from '#projects/project-id.ts';
import { nodeProgram } from '../../../test/node-program.ts';

/** Set `QX_KILLS=200` for a longer test. */
const KILLS = Number(process.env.QX_KILLS ?? 6);

test('killed at any moment, the library has every file that is named, and none in half', {
  timeout: KILLS * 20_000,
}, async () => {
  const dir = fs.mkdtempSync(join(tmpdir(), 'killed-'));
  onTestFinished(() => fs.rmSync(dir, { recursive: true }));
  const places = {
    userDataDir: dir,
    projectsDir: join(dir, 'projects'),
    refFiles: [join(dir, 'keep.json'), join(dir, 'templates.json')],
  };
  const documents = [projectFile(places.projectsDir, 'a'), ...places.refFiles];
  fs.mkdirSync(dirname(documents[0]!), { recursive: true });
  for (const path of documents) fs.writeFileSync(path, '[]');
  const source = `
    import { eachUsageFile } from '#projects/usage-scan.ts';
    import { actRestlessly } from './testing/restless-user.ts';
    const places = ${JSON.stringify(places)};
    actRestlessly({ ...places, eachUsageFile: (visit) => eachUsageFile(places, visit) }, ${JSON.stringify(documents)});`;
  fs.writeFileSync(join(dir, 'user.mjs'), await nodeProgram(source, import.meta.dirname));

  for (let kill = 0; kill < KILLS; kill += 1) {
    const child = spawn(process.execPath, [join(dir, 'user.mjs')], { stdio: ['ignore', 'pipe', 'inherit'] });
    let stepsLeft = randomInt(20, 300);
    child.stdout.on('data', (steps) => {
      stepsLeft -= steps.length;
      if (stepsLeft <= 0) child.kill('SIGKILL');
    });
    expect((await once(child, 'close'))[1]).toBe('SIGKILL');

    const named: string[] = documents.flatMap((path) => JSON.parse(fs.readFileSync(path, 'utf8')));
    expect(named.filter((path) => !fs.existsSync(path))).toEqual([]);
    for (const path of fs.existsSync(join(dir, 'assets'))
      ? fs.readdirSync(join(dir, 'assets'), { recursive: true })
      : []) {
      const [, digits] = /([0-9a-f]{12})\.(png|mp4)$/.exec(String(path)) ?? [];
      if (!digits) continue;
      const bytes = fs.readFileSync(join(dir, 'assets', String(path)));
      expect(createHash('sha1').update(bytes).digest('hex').slice(0, 12)).toBe(digits);
    }
  }
});
