import { expect, test } from 'vitest';
import { givenTitle } from '#editing/copy/given-title.ts';
import { transcriptFromLines } from '#editing/script/transcript-tools.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Project } from '#shared/project/project-types.ts';
import { talkTranscript } from '#ui/editor-fixture.ts';
import {
  clipOfCandidate,
  firstWords,
  ownClipCommands,
  payloadOfScene,
  pickedCommands,
  proposalsOf,
  viewOf,
} from './pick.ts';

const transcript = talkTranscript();
const project = [
  {
    type: 'set-source',
    source: {
      path: '/a.mp4',
      name: 'a.mp4',
      width: 16,
      height: 9,
      fingerprint: '',
      playbackUrl: '',
      durationSeconds: 90,
    },
  } as const,
  { type: 'set-transcript', transcript } as const,
].reduce(applyCommand, {
  id: 'one',
  name: '바다',
  version: 1,
  createdAt: '',
  updatedAt: '',
  clips: [],
  dictionary: [],
} as Project);

test('chosen scenes become clips once, in the order of the talk, and the project keeps what was proposed', () => {
  const proposed = proposalsOf(project)!;
  const [scene] = proposed.candidates;
  const later = { ...scene!, id: 'later', title: '숫자는 범위로', startSeconds: 40.64, endSeconds: 55.23 };
  const session = { ...proposed, candidates: [scene!, later] };
  const [first, second] = session.candidates.map(({ id }) => id);
  const one = pickedCommands(project, session, new Set([second!]));
  const withOne = one.commands.reduce(applyCommand, project);
  expect(withOne.clips).toHaveLength(1);

  const kept = proposalsOf(normalizeProject(structuredClone(withOne))!)!;
  expect(kept.candidates).toEqual(session.candidates);
  expect(clipOfCandidate(withOne, kept, second!)).toBe(one.clipIds[0]);
  const both = pickedCommands(withOne, kept, new Set([second!, first!]));
  const withAll = both.commands.reduce(applyCommand, withOne);
  expect(withAll.clips).toHaveLength(2);
  expect(both.clipIds[1]).toBe(one.clipIds[0]);
  expect(pickedCommands(withAll, proposalsOf(withAll)!, new Set([first!]))).toEqual({
    commands: [],
    clipIds: [both.clipIds[0]],
  });

  // The user can make a deleted clip again.
  const without = applyCommand(withOne, { type: 'remove-clip', clipId: one.clipIds[0]! });
  expect(pickedCommands(without, kept, new Set([second!])).commands).not.toEqual([]);
});

test('scenes that come while clips are being made stay on their cards', () => {
  const session = proposalsOf(project)!;
  const [scene] = session.candidates;
  const { commands, clipIds } = pickedCommands(project, session, new Set([scene!.id]));
  const view = { ...viewOf(session), picked: [scene!.id, 'late'] };
  const candidates = [{ ...scene!, id: 'late' }, ...session.candidates];
  const since = { type: 'set-recommendations', session: { ...session, candidates, view } } as const;
  const after = [since, ...commands].reduce(applyCommand, project);
  expect(proposalsOf(after)).toMatchObject({
    candidates,
    clipIds: { [scene!.id]: clipIds[0] },
    view: { picked: ['late'] },
  });
});

test('a scene is shown in the look kept for new clips, and one that was made in its own', () => {
  const session = proposalsOf(project)!;
  const { id } = session.candidates[0]!;
  const look = { id: 'kept', name: '', builtIn: false, design: { captionStyle: 'none' } } as const;
  expect(payloadOfScene(project, session, id, look)).toMatchObject({ captionStyle: 'none' });
  const made = pickedCommands(project, session, new Set([id])).commands.reduce(applyCommand, project);
  expect(payloadOfScene(made, proposalsOf(made)!, id, look)).not.toMatchObject({ captionStyle: 'none' });
});

test('a clip shows the first sentence of its scene as a caption, and not in the title, too', () => {
  const talk = transcriptFromLines([
    { text: '안녕하세요 반갑습니다', start: 0, end: 50.004 },
    { text: '저는 빵집을 하는데요', start: 50.004, end: 53 },
    { text: '빵은 저녁에 한 번 더 구우면 두 배로 팔려요', start: 53, end: 70 },
  ]);
  const bakery = applyCommand(project, { type: 'set-transcript', transcript: talk });
  const session = proposalsOf(bakery)!;
  const { commands } = pickedCommands(bakery, session, new Set([session.candidates[0]!.id]));
  const [clip] = commands.reduce(applyCommand, bakery).clips;
  expect(clip!.design.title).toMatchObject({ line1: session.candidates[0]!.title });
  expect(clip!.design.title).not.toHaveProperty('line2');
});

test('proposals that were made from another transcript make way for new ones', () => {
  const session = { ...proposalsOf(project)!, id: 'server', transcriptKey: 'of another one' };
  const old = applyCommand(project, { type: 'set-recommendations', session });
  expect(proposalsOf(old)?.id).not.toBe('server');
  expect(proposalsOf({ ...project, transcript: undefined })).toBeNull();
});

test('a card tells what comes after its title', () => {
  const candidate = { ...proposalsOf(project)!.candidates[0]!, startSeconds: 0, endSeconds: 21.02 };
  const [title, next] = transcript.sentences;
  expect(firstWords(transcript, { ...candidate, title: title!.text }).startsWith(next!.text)).toBe(true);
  expect(firstWords(transcript, { ...candidate, title: '면접의 비밀' }).startsWith(title!.text)).toBe(true);
});

test('whoever cuts by himself gets a clip with a first cut, also without a transcript', () => {
  const cutOf = (of: Project) => ownClipCommands(of).commands.reduce(applyCommand, of).clips[0]?.segments[0];
  const cut = cutOf(project)!;
  expect(cut.sourceEnd - cut.sourceStart).toBeGreaterThan(20);
  expect(transcript.sentences.some(({ start, end }) => start < cut.sourceEnd && end > cut.sourceEnd)).toBe(
    false,
  );
  const silent = { ...project, transcript: undefined, source: { ...project.source!, durationSeconds: 6 } };
  expect(cutOf(silent)).toMatchObject({ sourceStart: 0, sourceEnd: 6 });
  const seconds = (durationSeconds: number) => ({
    ...silent,
    source: { ...silent.source, durationSeconds },
  });
  expect(cutOf(seconds(35))).toMatchObject({ sourceStart: 0, sourceEnd: 35 });
  expect(ownClipCommands(seconds(35)).note).toBeUndefined();
  expect(ownClipCommands(seconds(61)).note).toContain('30초');
  // Films are named by their clip, so the name tells projects apart. Viewers don't get to see it.
  const { title } = applyCommand(project, ownClipCommands(project).commands[0]!).clips.at(-1)!;
  expect([title.includes(project.name), givenTitle(title)]).toEqual([true, '']);
});
