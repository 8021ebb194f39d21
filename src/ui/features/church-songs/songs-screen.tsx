import { Music, Sparkles, Undo2 } from 'lucide-react';
import { useEffect } from 'react';
import { LYRIC_SECTIONS, SECTION_LINES, SONG_MAX } from '#ai/create/pick-song.ts';
import { userKey } from '#ui/account/auth-store.ts';
import { useChurch } from '#ui/features/church-home/church-store.ts';
import { Named } from '#ui/features/church-home/fields.tsx';
import { SERVER } from '#ui/features/church-home/ko-church.ts';
import { ScreenHead } from '#ui/features/church-home/screen-head.tsx';
import { ServerLine, useServerLack } from '#ui/features/church-home/server-line.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { Check, OutcomeLine, TextArea } from '#ui/kit/controls/form.tsx';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { FORM, LYRICS, SECTIONS, SONGS } from './ko-songs.ts';
import { formFault, hasWords, type SongForm, sectionFault } from './song-draft.ts';
import { SongFields } from './song-fields.tsx';
import {
  changeSheet,
  earlierOf,
  followHeard,
  makeSong,
  songs,
  takeSheetBack,
  writeLyrics,
} from './song-store.ts';
import styles from './songs.module.css';
import { Step } from './step.tsx';
import { Takes } from './takes.tsx';

const FIRST_FORM: Omit<SongForm, 'name'> = {
  kind: 'theme',
  event: 'motto',
  mood: 'ccm',
  voice: 'mixed',
  length: '2m',
  say: '',
  verse: '',
  theme: '',
};

export function SongsScreen() {
  const state = useStore(songs, (all) => all);
  const { typed, sheet, note, lostLyrics, isAccompaniment, heard, running, isKeeping, isComing, failure } =
    state;
  const { church } = useChurch();
  useEffect(followHeard, []);
  const hasNoServer = useServerLack() === 'none';
  const form = { ...FIRST_FORM, name: [...(church?.name ?? '')].slice(0, SONG_MAX.name).join(''), ...typed };
  const missing = formFault(form);
  const off = (hasNoServer && SERVER.none(SONGS.needsServer)) || (running && SONGS.busy) || missing;
  const isWritten = hasWords(sheet);
  const isMaking = running === 'make' || (isComing && failure?.step !== 'make');
  const areLyricsLost = lostLyrics.some(({ user }) => user === userKey());
  const told =
    (isWritten && note) || (areLyricsLost && !running && failure?.step !== 'lyrics' && FORM.coming);
  const fault = LYRIC_SECTIONS.map((section) => sectionFault(sheet, section)).find(Boolean);
  return (
    <div className={styles.screen}>
      <ScreenHead title={SONGS.title} hint={SONGS.hint} />
      <ServerLine what={SONGS.needsServer} />
      <div className={styles.steps}>
        <Step step="lyrics" title={FORM.title}>
          <SongFields form={form} />
          <Button
            kind={isWritten ? 'plain' : 'main'}
            size="large"
            icon={<Sparkles size={16} />}
            busy={running === 'lyrics'}
            off={running !== 'lyrics' && off}
            onClick={() => writeLyrics(form)}
          >
            {isWritten ? FORM.rewrite : FORM.write}
          </Button>
          {missing && <p>{missing}</p>}
          {told && <OutcomeLine outcome={{ text: told }} />}
        </Step>
        <div className={styles.screen}>
          <Step step="make" title={LYRICS.title} hint={LYRICS.hint}>
            <div className={styles.sheet}>
              {LYRIC_SECTIONS.map((section) => (
                <Named key={section} name={SECTIONS[section]}>
                  <TextArea
                    label={SECTIONS[section]}
                    rows={SECTION_LINES.max}
                    value={sheet[section]}
                    onChange={(text) => changeSheet({ [section]: text })}
                  />
                </Named>
              ))}
            </div>
            <div className={styles.actions}>
              <Check checked={isAccompaniment} onChange={(isOn) => songs.set({ isAccompaniment: isOn })}>
                {LYRICS.accompaniment}
              </Check>
              {earlierOf(state).length > 0 && (
                <Button kind="quiet" icon={<Undo2 size={15} />} onClick={takeSheetBack}>
                  {LYRICS.earlier}
                </Button>
              )}
              <Button
                kind={isWritten && heard.length === 0 && !isMaking ? 'main' : 'plain'}
                size="large"
                icon={<Music size={16} />}
                busy={running === 'make'}
                off={running !== 'make' && (off || fault)}
                onClick={() => makeSong(form)}
              >
                {heard.length > 0 ? LYRICS.remake : LYRICS.make}
              </Button>
            </div>
            {isWritten && fault && <OutcomeLine outcome={{ text: fault, failed: true }} />}
            {isMaking && (
              <StatusRow
                text={running === 'make' ? LYRICS.making : LYRICS.coming}
                progress={{ percent: null, label: LYRICS.make }}
              />
            )}
          </Step>
          {heard.length > 0 && <Takes heard={heard} isBusy={isKeeping} />}
        </div>
      </div>
    </div>
  );
}
