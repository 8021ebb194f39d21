import { expect, test, vi } from 'vitest';
import { registerInstallation } from './installation.ts';

test('Windows gets a command that ends its switches before the link', async () => {
  const run = vi.fn(async () => ({ stdout: '', stderr: '' }));
  const command = ['C:\\My Apps\\App.exe', 'C:\\My Apps\\main.mjs'];
  const places = {
    platform: 'win32',
    appDir: '',
    command,
    installRoot: '',
    userDataDir: '',
    dataHome: '',
  } as const;
  await registerInstallation(
    { scheme: 'church', name: 'App', displayName: '앱', appId: 'com.app' },
    places,
    run,
  );
  const start = '"C:\\My Apps\\App.exe" "C:\\My Apps\\main.mjs" -- "%1"';
  const key = 'HKCU\\Software\\Classes\\church\\shell\\open\\command';
  expect(run).toHaveBeenCalledWith('reg', expect.arrayContaining([key, start]), expect.anything());
});
