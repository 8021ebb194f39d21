// Builds whisper-cli.exe, which lies finished beside this file, on Debian:
//
//     apt-get install g++-mingw-w64-x86-64-posix && node scripts/pack/whisper-for-windows.mjs
//
// Run it again after a new version of nodejs-whisper. It takes some minutes.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { NtExecutable, NtExecutableResource } from 'resedit';
import { compileWhisper, WINDOWS_PROGRAM } from '../build-whisper.mjs';

const TOOLS = 'x86_64-w64-mingw32';
const MANIFEST_TYPE = 24;
const ENGLISH = 1033;
const UTF8 = 65001;

/** Without this, Windows passes arguments in the user's code page, and no path or prompt with Korean letters arrives. */
const MANIFEST = `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<assembly manifestVersion="1.0" xmlns="urn:schemas-microsoft-com:asm.v1">
  <application><windowsSettings>
    <activeCodePage xmlns="http://schemas.microsoft.com/SMI/2019/WindowsSettings">UTF-8</activeCodePage>
  </windowsSettings></application>
</assembly>
`;

/** Debian 12's headers for Windows lack these names. */
const MISSING_NAMES = `
typedef struct { unsigned long Version, ControlMask, StateMask; } THREAD_POWER_THROTTLING_STATE;
#define THREAD_POWER_THROTTLING_CURRENT_VERSION 1
#define THREAD_POWER_THROTTLING_EXECUTION_SPEED 1
`;

function withManifest(bytes) {
  const program = NtExecutable.from(bytes);
  const resources = NtExecutableResource.from(program);
  const bin = new TextEncoder().encode(MANIFEST).buffer;
  resources.entries = [{ type: MANIFEST_TYPE, id: 1, lang: ENGLISH, codepage: UTF8, bin }];
  resources.outputResource(program);
  return Buffer.from(program.generate());
}

const folder = mkdtempSync(join(tmpdir(), 'whisper-'));
try {
  const names = join(folder, 'names.h');
  writeFileSync(names, MISSING_NAMES);
  const compiler = `${TOOLS}-gcc-posix`;
  const library = execFileSync(compiler, ['-print-file-name=libgomp.a'], { encoding: 'utf8' }).trim();
  await compileWhisper(WINDOWS_PROGRAM, {
    finish: withManifest,
    options: {
      CMAKE_SYSTEM_NAME: 'Windows',
      CMAKE_SYSTEM_PROCESSOR: 'x86_64',
      CMAKE_C_COMPILER: compiler,
      CMAKE_CXX_COMPILER: `${TOOLS}-g++-posix`,
      CMAKE_C_FLAGS: `-include ${names}`,
      CMAKE_EXE_LINKER_FLAGS: '-static -s -Wl,--no-insert-timestamp',
      OpenMP_gomp_LIBRARY: library,
      // A build for this machine has these by default.
      ...Object.fromEntries(
        ['SSE42', 'AVX', 'AVX2', 'BMI2', 'FMA', 'F16C'].map((name) => [`GGML_${name}`, 'ON']),
      ),
    },
  });
} finally {
  rmSync(folder, { recursive: true, force: true });
}
