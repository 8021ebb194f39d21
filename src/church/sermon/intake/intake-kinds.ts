// Lists the files that the church edition converts, and the messages for failures. Shared by core and page.
import type { FileFilter } from '#platform/types.ts';
import { extensionOf, VIDEO_EXTENSIONS } from '#shared/limits.ts';

const CHURCH_AUDIO_EXTENSIONS: readonly string[] = ['mp3', 'm4a', 'wav', 'aac'];
export const CHURCH_BROADCAST_EXTENSIONS: readonly string[] = ['mts', 'm2ts', 'ts', 'wmv', 'mpg', 'flv'];

type IntakeKind = 'as-is' | 'audio' | 'broadcast' | 'unsupported';

export function intakeKind(filePath: string): IntakeKind {
  const extension = extensionOf(filePath);
  if (!extension || VIDEO_EXTENSIONS.includes(extension)) return 'as-is';
  if (CHURCH_AUDIO_EXTENSIONS.includes(extension)) return 'audio';
  return CHURCH_BROADCAST_EXTENSIONS.includes(extension) ? 'broadcast' : 'unsupported';
}

export const pickFilters = (videoExtensions: readonly string[]): FileFilter[] => [
  {
    name: '영상·설교 녹음',
    extensions: [...videoExtensions, ...CHURCH_AUDIO_EXTENSIONS, ...CHURCH_BROADCAST_EXTENSIONS],
  },
  { name: '모든 파일', extensions: ['*'] },
];

export const INTAKE_TEXT = {
  unsupported: '이 파일은 넣을 수 없어요 — 영상이나 설교 녹음 파일을 넣어 주세요',
  noAudio: '소리가 없는 파일이에요',
  unreadable: '이 파일을 열지 못했어요 — 다른 파일로 해 볼까요?',
  space: '저장 공간이 모자라요 — 이 컴퓨터의 빈 공간을 늘린 뒤 다시 넣어 주세요',
} as const;

const MESSAGES = {
  'intake-unsupported': INTAKE_TEXT.unsupported,
  'intake-no-audio': INTAKE_TEXT.noAudio,
  'intake-unreadable': INTAKE_TEXT.unreadable,
  'intake-failed': INTAKE_TEXT.unreadable,
  'intake-space': INTAKE_TEXT.space,
  'intake-busy': 'intake-busy',
  'intake-cancelled': 'intake-cancelled',
} as const;

export class IntakeFailure extends Error {
  override name = 'IntakeFailure';
  readonly code: keyof typeof MESSAGES;

  constructor(code: keyof typeof MESSAGES) {
    super(MESSAGES[code]);
    this.code = code;
  }
}
