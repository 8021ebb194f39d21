/** Why a file could not be saved, for causes that the user can remove. */
export type SaveCause = 'space' | 'folder-gone';

export const FOLDER_GONE_TEXT = '저장할 폴더가 없어졌거나 쓸 수 없어요. 다른 곳을 골라 주세요';
