import { Search, Sparkles } from 'lucide-react';
import { type FormEvent, type ReactNode, useMemo, useState } from 'react';
import { keyTopics } from '#editing/proposals/search/key-topics.ts';
import type { CandidateView, Project, RecommendSession } from '#shared/project/project-types.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { ChoiceChip } from '#ui/kit/controls/choice-rows.tsx';
import { Select, TextField } from '#ui/kit/controls/fields.tsx';
import { askWish } from '../flow/recommend-run.ts';
import { searchIntoCandidates } from '../flow/search-scenes.ts';
import { SEARCH, VIEW } from '../ko-pick.ts';
import styles from '../pick.module.css';

/** So few scenes need no sorting. */
const SEEN_AT_ONCE = 3;

interface CardToolsProps {
  project: Project;
  session: RecommendSession;
  view: CandidateView;
  /** The maximum length of a wish, and why none can be sent now. Null when the server doesn't support wishes. */
  wish: { limit: number; off: string | false } | null;
  onView: (change: Partial<CandidateView>) => void;
  children: ReactNode;
}

/** Controls above the cards, for finding more scenes and sorting the existing ones. */
export function CardTools({ project, session, view, wish, onView, children }: CardToolsProps) {
  const [query, setQuery] = useState('');
  const { sentences, language } = project.transcript!;
  const topics = useMemo(() => keyTopics(sentences, language), [sentences, language]);
  const search = (text: string) => {
    setQuery(text);
    searchIntoCandidates(project, session, text);
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    search(query);
  };
  const empty = query.trim() === '' && SEARCH.empty;
  return (
    <div className={styles.tools}>
      <form onSubmit={submit}>
        <TextField
          label={SEARCH.label}
          placeholder={SEARCH.label}
          icon={<Search size={14} />}
          maxLength={wish?.limit}
          value={query}
          onChange={setQuery}
        />
        <Button off={empty} onClick={() => search(query)}>
          {SEARCH.go}
        </Button>
        {wish && (
          <Button
            icon={<Sparkles size={14} />}
            off={wish.off || empty}
            onClick={() => void askWish(project, session, query)}
          >
            {SEARCH.wish}
          </Button>
        )}
      </form>
      <div className={styles.topics}>
        {topics.map((topic) => (
          <ChoiceChip key={topic} onClick={() => search(topic)}>
            #{topic}
          </ChoiceChip>
        ))}
      </div>
      {(session.candidates.length > SEEN_AT_ONCE || view.length !== 'all') && (
        <>
          <Select
            label={VIEW.sort}
            value={view.sort}
            choices={VIEW.sorts}
            onChange={(sort) => onView({ sort })}
          />
          <Select
            label={VIEW.length}
            value={view.length}
            choices={VIEW.lengths}
            onChange={(length) => onView({ length })}
          />
        </>
      )}
      {children}
    </div>
  );
}
