// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { plainStage } from '#render/testing/plain-stage.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { BUILT_IN_TEMPLATES } from '#shared/project/looks/templates.ts';
import { edited, sampleProject, transcriptOf } from '#shared/testing/sample-project.ts';
import { createStageCaptions } from '#subtitles/stage/stage-captions.ts';
import { MEASURED } from '#subtitles/testing/built-document.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { CaptionPanel } from '#ui/features/caption/caption-panel.tsx';
import { VideoCardOptions } from '#ui/features/frame/look-sections.tsx';
import { sceneOf } from '#ui/features/stage/picture/cut-scene.ts';
import { TitlePanel } from '#ui/features/title/title-panel.tsx';

const clipId = 'clip';
/** Two sentences with a pause between them. */
const talk = transcriptOf(
  '우리는 이른 아침에 친구들하고 동쪽 바다에 와서 밥을 먹고 모래밭을 오래 걸었어요',
  '정말 좋네요',
);
for (const part of [...talk.words.slice(12), talk.sentences[1]!]) {
  part.start += 4;
  part.end += 4;
}

const captionsOf = createStageCaptions(plainStage(MEASURED));

/** Everything that decides how the open clip's texts and picture look. */
async function film(): Promise<string> {
  const { project, clip } = editor.get();
  const { assText } = await captionsOf(buildPayload(project, clipId)!);
  const scene = sceneOf(clip!.design, { width: 1920, height: 1080 }, 1080, clip!.segments[0]);
  return assText + JSON.stringify(scene);
}

function Panels() {
  return (
    <>
      <CaptionPanel />
      <TitlePanel />
      <VideoCardOptions cut={editor.get().clip!.segments[0]!} />
    </>
  );
}

/** Sliders, switches, buttons for one of several choices, and those that open more choices. */
const CONTROLS =
  'input[type=range], [role=switch], [role=radio][aria-checked=false], [aria-pressed=false], [aria-haspopup=dialog]';

const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!;

beforeEach(() => {
  const watcher = class {
    observe() {}
    disconnect() {}
  };
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('ResizeObserver', watcher);
  vi.stubGlobal('IntersectionObserver', watcher);
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  HTMLElement.prototype.showPopover = () => {};
});
afterEach(() => {
  // Ends the watch for a held key that each closed popup begins. It would outlive this window.
  window.dispatchEvent(new KeyboardEvent('keyup', { key: 'Enter' }));
  vi.unstubAllGlobals();
});

test.each(BUILT_IN_TEMPLATES)('in the look $name every control changes the film', async (template) => {
  const project = edited(
    { ...sampleProject, clips: [] },
    { type: 'set-transcript', transcript: talk },
    { type: 'add-clip', clipId, title: '', segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 20 }] },
    { type: 'toggle-emphasis', clipId, keywordId: 'word', text: '바다에', color: 'cyan' },
    { type: 'set-title', clipId, title: { line1: '바다에서', line2: '보낸 하루' } },
    { type: 'apply-template', clipId, template },
  );
  editor.open(project, clipId);
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  await act(() => root.render(<Panels />));
  const filmAfter = async (operate: () => void) => {
    await act(operate);
    return film();
  };
  const slidTo = (slider: HTMLInputElement, value: number) =>
    filmAfter(() => {
      setValue.call(slider, String(value));
      slider.dispatchEvent(new Event('input', { bubbles: true }));
    });

  const unchanged = await film();
  const controls = () => place.querySelectorAll<HTMLInputElement>(CONTROLS);
  const live = new Set<Element>();
  const dead = new Map<Element, string | null>();
  for (let at = 0; at < controls().length; at += 1) {
    const control = controls()[at]!;
    // Of several choices, one may equal the present look.
    const group = control.parentElement!.matches('[role=radiogroup], [role=group]')
      ? control.parentElement!
      : control;
    if (live.has(group)) continue;
    let isLive: boolean;
    if (control.type === 'range') {
      const [min, max] = [Number(control.min), Number(control.max)];
      const least = await slidTo(control, min);
      const middle = await slidTo(control, (min + max) / 2);
      isLive = least !== middle && middle !== (await slidTo(control, max));
    } else isLive = (await filmAfter(() => control.click())) !== unchanged;
    for (const choice of place.querySelectorAll<HTMLElement>('[role=dialog] [aria-pressed=false]'))
      isLive ||= (await filmAfter(() => choice.click())) !== unchanged;
    if (control.ariaExpanded === 'true') await act(() => control.click());
    await act(() => editor.open(project, clipId));
    if (isLive) {
      live.add(group);
      dead.delete(group);
    } else dead.set(group, control.ariaLabel ?? control.textContent);
  }
  await act(() => root.unmount());
  place.remove();
  expect([...dead.values()]).toEqual([]);
});
