import { SlidersHorizontal } from 'lucide-react';
import { useRef, useState } from 'react';
import { languageName } from '#editing/translation/ko-languages.ts';
import { candidateRanges, isCoverBand } from '#shared/project/checks/recommendation.ts';
import type { Project, RecommendSession } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { useAuth } from '#ui/account/auth-store.ts';
import { rememberChoices } from '#ui/editor/films/remembered-choices.ts';
import { rememberLanguage, useTranslationLanguages } from '#ui/features/translate/languages.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Select, Switch } from '#ui/kit/controls/fields.tsx';
import { SettingRow } from '#ui/kit/controls/form.tsx';
import { Popover } from '#ui/kit/popups/popup.tsx';
import { CHOICES } from '../ko-pick.ts';
import styles from '../pick.module.css';
import { changeSession } from '../pick.ts';

export type CoverSearch = ReturnType<typeof useCoverSearch>;

/** Searches for subtitles in the source's picture. Only the latest search counts. */
export function useCoverSearch({ id: projectId, source }: Project) {
  const [state, setState] = useState<'running' | 'failed' | null>(null);
  const turn = useRef(0);
  return {
    state,
    async findCoverBand({ candidates }: RecommendSession) {
      const own = ++turn.current;
      setState('running');
      const asked = { projectId, videoPath: source!.path, segments: candidates.flatMap(candidateRanges) };
      const { ok, band } =
        asRecord(await qxDesktop!.shorts.text.findSubtitles(asked).catch(() => null)) ?? {};
      if (own !== turn.current) return;
      setState(ok ? null : 'failed');
      if (ok)
        changeSession(projectId, () => ({ cover: { auto: true, band: isCoverBand(band) ? band : null } }));
    },
    switchOff() {
      turn.current += 1;
      setState(null);
      changeSession(projectId, () => ({ cover: { auto: false, band: null } }));
    },
  };
}

interface ClipChoicesProps {
  project: Project;
  session: RecommendSession;
  cover: CoverSearch;
}

export function ClipChoices(props: ClipChoicesProps) {
  const [isOpen, setOpen] = useState(false);
  const anchor = useRef<HTMLButtonElement>(null);
  const { hook, cover, talk, translate = 'keep' } = props.session;
  const count = [hook, cover?.band, talk, translate !== 'keep'].filter(Boolean).length;
  return (
    <>
      <Button
        ref={anchor}
        icon={<SlidersHorizontal size={14} />}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {CHOICES.title(count)}
      </Button>
      {isOpen && (
        <Popover anchor={anchor} label={CHOICES.title(0)} onClose={() => setOpen(false)}>
          <Rows {...props} />
        </Popover>
      )}
    </>
  );
}

function Rows({ project, session, cover }: ClipChoicesProps) {
  const user = useAuth();
  const languages = useTranslationLanguages(project.transcript?.language);
  const { translate = 'keep', translateTo = languages[0] } = session;
  const change = (fields: Partial<RecommendSession>) => changeSession(project.id, () => fields);
  const coverState = cover.state ?? (session.cover?.auto ? (session.cover.band ? 'found' : 'none') : 'off');
  return (
    <div className={styles.choices}>
      <SettingRow name={CHOICES.hook} note={CHOICES.hookNote}>
        <Select
          label={CHOICES.hook}
          value={session.hook?.kind ?? 'off'}
          choices={CHOICES.hooks}
          onChange={(value) => {
            const kind = value === 'off' ? undefined : value;
            rememberChoices({ hookKind: kind });
            change({ hook: kind && { kind } });
          }}
        />
      </SettingRow>
      <SettingRow name={CHOICES.cover} note={CHOICES.covers[coverState]}>
        <Switch
          label={CHOICES.cover}
          on={coverState !== 'off' && coverState !== 'failed'}
          onToggle={(on) => (on ? void cover.findCoverBand(session) : cover.switchOff())}
        />
      </SettingRow>
      <SettingRow name={CHOICES.talk} note={CHOICES.talkNote}>
        <Switch label={CHOICES.talk} on={session.talk === true} onToggle={(talk) => change({ talk })} />
      </SettingRow>
      {user?.recommendConfigured && translateTo && (
        <SettingRow name={CHOICES.translate} note={!user.signedIn && CHOICES.signIn}>
          <Select
            label={CHOICES.translate}
            value={translate}
            choices={CHOICES.translations}
            disabled={!user.signedIn}
            onChange={(value) => change({ translate: value, translateTo })}
          />
        </SettingRow>
      )}
      {translate !== 'keep' && translateTo && (
        <SettingRow name={CHOICES.language}>
          <Select
            label={CHOICES.language}
            value={translateTo}
            choices={languages.map((value) => ({ value, label: languageName(value) }))}
            onChange={(language) => {
              rememberLanguage(language);
              change({ translateTo: language });
            }}
          />
        </SettingRow>
      )}
    </div>
  );
}
