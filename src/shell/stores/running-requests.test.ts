import { expect, test } from 'vitest';
import { createRunningRequests } from './running-requests.ts';

test('reloading loses what the page waits for, and quitting also what an earlier page has started', async () => {
  const requests = createRunningRequests();
  const page = { isThere: true };
  let end = () => {};
  const film = new Promise<void>((done) => {
    end = done;
  });
  const answer = requests.follow(() => film, { loss: 'film', isWaiting: () => page.isThere });
  const choosing = requests.losingNothing(() => new Promise(() => {}));
  void requests.follow(choosing, { loss: 'download', isWaiting: () => true });
  expect([requests.reloadLosses(), requests.quitLosses()]).toEqual([['film'], ['film']]);
  page.isThere = false;
  expect([requests.reloadLosses(), requests.quitLosses()]).toEqual([[], ['film']]);
  end();
  await answer;
  expect(requests.quitLosses()).toEqual([]);
});
