import {
  ChartNoAxesColumn,
  CircleUserRound,
  Clapperboard,
  Compass,
  Film,
  House,
  LayoutTemplate,
  LifeBuoy,
  type LucideIcon,
  Shapes,
  Sparkles,
  Upload,
} from 'lucide-react';
import styles from './home.module.css';
import { NAV_HELP, NAV_ROWS } from './ko-home.ts';

export type NavKey = keyof typeof NAV_ROWS;

const ICONS: Record<NavKey, LucideIcon> = {
  home: House,
  exports: Film,
  publish: Upload,
  scratch: Sparkles,
  channel: ChartNoAxesColumn,
  discover: Compass,
  longform: Clapperboard,
  templates: LayoutTemplate,
  assets: Shapes,
  guide: LifeBuoy,
  account: CircleUserRound,
};

const GROUPS: readonly (readonly NavKey[])[] = [
  ['home', 'exports', 'publish', 'scratch', 'longform', 'channel', 'discover'],
  ['templates', 'assets'],
  ['guide', 'account'],
];

const HELP: Partial<Record<NavKey, string>> = {
  templates: NAV_HELP.homeTemplates,
  assets: NAV_HELP.homeAssets,
};

export interface HomeNavRowsProps {
  /** Where each row leads. One without a handler isn't there. */
  hand: Partial<Record<NavKey, () => void>>;
  lit?: Partial<Record<NavKey, boolean>>;
  hints?: Partial<Record<NavKey, string>>;
}

export function HomeNavRows({ hand, lit = {}, hints = {} }: HomeNavRowsProps) {
  return GROUPS.map((group) => {
    const rows = group.filter((key) => hand[key]);
    if (rows.length === 0) return null;
    return (
      <ul key={group[0]} className={styles.group}>
        {rows.map((key) => {
          const Icon = ICONS[key];
          return (
            <li key={key}>
              <button
                type="button"
                className={styles.row}
                title={hints[key] ?? HELP[key]}
                aria-current={lit[key] ? 'page' : undefined}
                onClick={hand[key]}
              >
                <Icon size={16} />
                {NAV_ROWS[key]}
              </button>
            </li>
          );
        })}
      </ul>
    );
  });
}
