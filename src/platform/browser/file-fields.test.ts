import { EventEmitter } from 'node:events';
import type { CDPSession } from 'puppeteer-core';
import { expect, it, vi } from 'vitest';
import { answerFileFields } from './file-fields.ts';

it('tells a field that nothing was chosen, also when no dialog could open', async () => {
  const calls: string[] = [];
  const send = async (command: string, { functionDeclaration = '' } = {}) => {
    calls.push(functionDeclaration.includes('cancel') ? 'cancel' : command);
    return { object: { objectId: '1' }, result: { value: ['', '.srt'] } };
  };
  const session = Object.assign(new EventEmitter(), { send });
  const choose = vi.fn(async () => ({ filePaths: ['/a.srt'] }));
  const onFailed = vi.fn();
  await answerFileFields(session as unknown as CDPSession, choose, onFailed);
  const outcome = async () => {
    calls.length = 0;
    session.emit('Page.fileChooserOpened', { backendNodeId: 1, mode: 'selectSingle' });
    await vi.waitFor(() => expect(calls).toHaveLength(3));
    return calls.at(-1);
  };
  expect(await outcome()).toBe('DOM.setFileInputFiles');
  choose.mockResolvedValueOnce({ filePaths: [] });
  expect(await outcome()).toBe('cancel');
  choose.mockRejectedValueOnce(new Error('no program'));
  expect(await outcome()).toBe('cancel');
  await vi.waitFor(() => expect(onFailed).toHaveBeenCalledOnce());
});
