/*
 * Lists the music that can be picked, with a search, filters and a way to add own files. The
 * tracks come from the parent and pass through the filter and the user's taste on each render, so
 * nothing filtered is stored. Picking is left to the rows and the picker they share. Adding files
 * goes through the desktop bridge, reloads the track store and then shows the new files.
 */
import { FolderOpen, Plus, Search } from 'lucide-react';
import { useState } from 'react';
import {
  DEFAULT_MUSIC_FILTER,
  filterMusicTracks,
  type MusicFacet,
  musicFacetOptions,
  visibleBgmTracks,
} from '#editing/music/music-filter.ts';
import type { MusicTrack } from '#media/music/types.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { Select, TextField } from '#ui/kit/controls/fields.tsx';
import { type Outcome, OutcomeLine } from '#ui/kit/controls/form.tsx';
import { PanelSection, PanelState } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { errorText, reasonText } from '#ui/kit/words/ko-reasons.ts';
import { MUSIC_TEXTS } from './ko-sound.ts';
import type { MusicPicker } from './music-picker.ts';
import { musicGenres, musicTaste, musicTracks } from './music-store.ts';
import styles from './sound.module.css';
import { TrackRow } from './track-row.tsx';

/**
 * The texts set which filters exist and in what order. The cast is needed because Object.keys
 * returns plain strings.
 */
const FACETS = Object.keys(MUSIC_TEXTS.facets) as MusicFacet[];

interface MusicBrowserProps {
  tracks: readonly MusicTrack[];
  currentId: string | undefined;
  picker: MusicPicker;
  say: (text: string, options?: { tone: 'fail' }) => void;
}

export function MusicBrowser({ tracks: all, currentId, picker, say }: MusicBrowserProps) {
  // Falls back to a general sentence when the error has no text of its own.
  const sayFailure = (error: unknown) => say(errorText(error) ?? reasonText('failed'), { tone: 'fail' });
  const tracks = visibleBgmTracks(all, currentId);
  const genres = useStore(musicGenres, (list) => list);
  const taste = useStore(musicTaste, (state) => state);
  const [filter, setFilter] = useState(DEFAULT_MUSIC_FILTER);
  const [refused, setRefused] = useState<Outcome[]>([]);
  // If this is empty while there are tracks, the panel offers to clear the filter. Without any
  // tracks it shows no such message.
  const shown = filterMusicTracks(tracks, filter, taste);

  // The counts come from all visible tracks, not from those left by the current filter, so
  // choosing one filter doesn't change the numbers in another. The shelves appear under genre
  // alone and have no count.
  const choicesOf = (facet: MusicFacet) => [
    { value: 'all', label: MUSIC_TEXTS.facets[facet] },
    ...(facet === 'genre' ? MUSIC_TEXTS.shelves : []),
    ...musicFacetOptions(facet, tracks, genres).map(({ value, label, count }) => ({
      value,
      label: `${label} (${count})`,
    })),
  ];

  // Some files can succeed while others are refused. With three files and one refused, one line
  // names the refused file and the message counts two added.
  const add = async () => {
    const answer = await globalThis.qxDesktop!.shorts.addBgmTracks();
    // Closing the file dialog leaves the earlier refusals on screen.
    if (answer.canceled) return;
    // Replaces the earlier refusals, and clears them when no file failed this time.
    setRefused(
      answer.failed.map(({ name, reason }) => ({
        text: `${name}: ${MUSIC_TEXTS.notAdded[reason]}`,
        failed: true,
      })),
    );
    // Nothing new to show, so the filter stays as the user left it.
    if (answer.added === 0) return;
    await musicTracks.reload();
    // Starting from the default filter drops an old search or mood that could hide the new files.
    setFilter({ ...DEFAULT_MUSIC_FILTER, genre: 'mine' });
    say(MUSIC_TEXTS.added(answer.added));
  };

  return (
    <PanelSection title={MUSIC_TEXTS.browser} aside={MUSIC_TEXTS.count(shown.length)}>
      <div className={styles.tools}>
        <Button icon={<Plus size={15} />} onClick={() => add().catch(sayFailure)}>
          {MUSIC_TEXTS.add}
        </Button>
        <IconButton
          kind="plain"
          label={MUSIC_TEXTS.folder}
          icon={<FolderOpen size={15} />}
          onClick={() => globalThis.qxDesktop!.shorts.openBgmFolder().catch(sayFailure)}
        />
      </div>
      {refused.map((outcome) => (
        <OutcomeLine key={outcome.text} outcome={outcome} />
      ))}
      <TextField
        label={MUSIC_TEXTS.search}
        placeholder={MUSIC_TEXTS.search}
        icon={<Search size={15} />}
        value={filter.query}
        onChange={(query) => setFilter({ ...filter, query })}
      />
      <div className={styles.facets}>
        {FACETS.map((facet) => (
          <Select
            key={facet}
            label={MUSIC_TEXTS.facets[facet]}
            value={filter[facet]}
            choices={choicesOf(facet)}
            onChange={(value) => setFilter({ ...filter, [facet]: value })}
          />
        ))}
      </div>
      <ul className={styles.rows} aria-label={MUSIC_TEXTS.browser}>
        {shown.map((track) => (
          <TrackRow key={track.id} track={track} isPicked={track.id === currentId} picker={picker} />
        ))}
      </ul>
      {shown.length === 0 && tracks.length > 0 && (
        <PanelState
          kind="empty"
          title={MUSIC_TEXTS.nothing}
          action={{ label: MUSIC_TEXTS.showAll, onClick: () => setFilter(DEFAULT_MUSIC_FILTER) }}
        />
      )}
    </PanelSection>
  );
}
