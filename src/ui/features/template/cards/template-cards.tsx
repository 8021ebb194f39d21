import { Ellipsis } from 'lucide-react';
import { type CSSProperties, useDeferredValue, useEffect, useRef, useState } from 'react';
import { MAX_TEMPLATE_NAME } from '#shared/project/looks/template-check.ts';
import type { Template } from '#shared/project/looks/templates.ts';
import looks from '#ui/editor/looks/looks.module.css';
import { TemplatePicture } from '#ui/editor/looks/template-picture.tsx';
import { reloadUserFonts } from '#ui/features/fonts/font-shelf.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { directions, toggleDirection } from '../apply-template.ts';
import { APPLY, MINE } from '../ko-templates.ts';
import { offersDirection } from '../template-parts.ts';
import {
  duplicateTemplate,
  reloadTemplates,
  removeTemplate,
  renameTemplate,
  templates,
  toggleDefault,
} from '../template-store.ts';
import styles from './cards.module.css';
import type { TemplateMenuItem } from './menu-items.ts';
import { NameField } from './name-field.tsx';
import { sceneOf, TemplateFace } from './template-face.tsx';
import { TemplateMenu } from './template-menu.tsx';

interface CardActions {
  onPick(template: Template): void;
  menuOf(template: Template): TemplateMenuItem[];
  /** Receives the menu items that the screen has added. */
  onMenuPick(template: Template, id: string): void;
  /** Whether pressing a card applies the template to a clip. */
  applies?: boolean;
}

interface TemplateCardsProps extends CardActions {
  label: string;
  list: readonly Template[];
  activeId: string | undefined;
  minWidth: number;
}

/** Enough to fill a large window. The rest of a long list is rendered afterwards. */
const FIRST_CARDS = 24;

const ACTIONS: Record<string, (template: Template) => unknown> = {
  default: toggleDefault,
  duplicate: duplicateTemplate,
  remove: removeTemplate,
};

export function TemplateCards({ label, list, activeId, minWidth, ...actions }: TemplateCardsProps) {
  useEffect(() => void reloadUserFonts(), []);
  const count = Math.max(FIRST_CARDS, useDeferredValue(list.length, 0));
  return (
    <ul
      className={looks.grid}
      aria-label={label}
      style={{ '--aspect': 9 / 16, '--card': `${minWidth}px` } as CSSProperties}
    >
      {list.slice(0, count).map((template) => (
        <TemplateCard
          key={template.id}
          template={template}
          isActive={template.id === activeId}
          {...actions}
        />
      ))}
    </ul>
  );
}

function TemplateCard(props: CardActions & { template: Template; isActive: boolean }) {
  const { template, isActive, applies, onPick, menuOf, onMenuPick } = props;
  const { id, name, builtIn, design } = template;
  const [shows, setShows] = useState<'menu' | 'rename' | null>(null);
  const opener = useRef<HTMLButtonElement>(null);
  const isDefault = useStore(templates, ({ defaultId }) => defaultId === id);
  const pick = (action: string) => {
    if (action === 'rename') setShows('rename');
    else if (Object.hasOwn(ACTIONS, action)) ACTIONS[action]!(template);
    else onMenuPick(template, action);
  };
  const endRename = (typed: string | null, byKey: boolean) => {
    setShows(null);
    if (byKey) opener.current?.focus();
    if (typed) void renameTemplate(template, typed);
  };
  return (
    <li className={styles.holder}>
      <button
        type="button"
        className={looks.card}
        title={name}
        aria-pressed={isActive}
        onClick={() => onPick(template)}
      >
        <span className={looks.picture}>
          {builtIn ? <TemplatePicture id={id} /> : <TemplateFace design={design} scene={sceneOf(id)} />}
        </span>
        {shows !== 'rename' && <span className={looks.name}>{name}</span>}
      </button>
      {shows === 'rename' && (
        <NameField label={MINE.name} name={name} maxLength={MAX_TEMPLATE_NAME} onEnd={endRename} />
      )}
      <div className={styles.over}>
        {isDefault && <span className={styles.badge}>{MINE.isDefault}</span>}
        <IconButton
          ref={opener}
          icon={<Ellipsis size={16} />}
          label={MINE.menu(name)}
          aria-haspopup="menu"
          aria-expanded={shows === 'menu'}
          onClick={() => setShows(shows === 'menu' ? null : 'menu')}
        />
      </div>
      {applies && offersDirection(template) && <DirectionChip id={id} />}
      {shows === 'menu' && (
        <TemplateMenu
          anchor={opener}
          label={name}
          items={menuOf(template)}
          onPick={pick}
          onClose={() => setShows(null)}
        />
      )}
    </li>
  );
}

function DirectionChip({ id }: { id: string }) {
  const isWhole = useStore(directions, ({ whole }) => whole.includes(id));
  const help = APPLY.directionHelp[isWhole ? 'all' : 'look'];
  return (
    <button
      type="button"
      className={styles.direction}
      title={help}
      aria-label={help}
      onClick={() => toggleDirection(id)}
    >
      <span data-chosen={!isWhole}>{APPLY.directions.look}</span> /{' '}
      <span data-chosen={isWhole}>{APPLY.directions.all}</span>
    </button>
  );
}

/** Shown instead of the user's templates when there are none, or while they load. */
export function ListState() {
  const { mine, fault } = useStore(templates, (state) => state);
  if (!fault) return mine?.length ? null : <p className={styles.hint}>{mine ? MINE.empty : MINE.loading}</p>;
  return (
    <div className={styles.fault} role="alert">
      <p>{MINE[fault]}</p>
      <Button onClick={reloadTemplates}>{MINE.retry}</Button>
    </div>
  );
}
