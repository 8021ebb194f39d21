import { expect, test } from 'vitest';
import { languageOfVideo, noteVideoLanguage, rememberSpeechLanguage } from './speech-language.ts';

test('a language that was chosen for one video is that of new ones, not of those that were heard before', () => {
  noteVideoLanguage('talk', languageOfVideo('talk'));
  rememberSpeechLanguage('auto');
  noteVideoLanguage('travel', 'auto');
  expect(['talk', 'travel', 'new'].map(languageOfVideo)).toEqual(['ko', 'auto', 'auto']);
});
