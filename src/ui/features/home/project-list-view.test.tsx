// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { ignoreStrayClicks } from '#ui/kit/pointer/second-click.ts';
import { PROJECT } from './ko-home.ts';
import { createProjectList } from './project-list.ts';
import { ProjectList } from './project-list-view.tsx';

vi.mock(import('#ui/kit/popups/popup.tsx'), async (original) => ({
  ...(await original()),
  Popover: ({ children }) => <div>{children}</div>,
}));

test('tags that slide under the pointer go in quick succession, and the project stays', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  ignoreStrayClicks();
  const project = { id: 'p', name: '바다', clipCount: 0, updatedAt: 0 };
  let projectTags: Record<string, string[]> = { p: ['여행', '여름'] };
  const keep = {
    get: async () => ({ ok: true, projectTags }),
    setProjectTags: async ({ id, tags }: { id: string; tags: string[] }) => {
      projectTags = { [id]: tags };
      return { ok: true, projectTags };
    },
  };
  const bridge = { project: { list: async () => [project] }, shorts: { keep } };
  const list = createProjectList(() => bridge as never);
  await list.refresh();
  const place = document.body.appendChild(document.createElement('div'));
  await act(async () =>
    createRoot(place).render(<ProjectList list={list} onOpen={() => {}} onPick={() => {}} />),
  );
  const press = (name: string, detail: number) =>
    act(async () => {
      const button = [...document.querySelectorAll('button')].find(
        (one) => (one.getAttribute('aria-label') ?? one.textContent) === name,
      );
      button!.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail }));
    });
  await press(PROJECT.more(project.name), 1);
  await press(PROJECT.removeTag('여행'), 1);
  await press(PROJECT.removeTag('여름'), 2);
  expect(projectTags).toEqual({ p: [] });
  await press(PROJECT.remove, 3);
  expect(list.get().armed).toBeNull();
});
