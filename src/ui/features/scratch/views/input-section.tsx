import { FileText, Film, ImagePlus, Link2, Newspaper, X } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import {
  FILE_ENDINGS,
  inputSummary,
  PRODUCT_NAME_MAX,
  type ProductFacts,
} from '#editing/scratch/asking/input.ts';
import { isChurch } from '#shared/edition.ts';
import { priceOf } from '#shared/scratch/prices.ts';
import { SCRATCH_TEXT_MAX } from '#shared/scratch/read-types.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { FileField } from '#ui/kit/controls/file-field.tsx';
import { TextArea } from '#ui/kit/controls/form.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { useFileDrop } from '#ui/kit/pointer/use-file-drop.ts';
import { useStore } from '#ui/kit/state/store.ts';
import {
  editInput,
  emptied,
  emptyWithUndo,
  hasNoInput,
  isAwaiting,
  mayUndoEmptying,
  page,
  undoEmptying,
} from '../flow/page-state.ts';
import { dropFiles, dropLink, editItem, readInputLink, readItemLink } from '../flow/read-input.ts';
import { INPUT, SETTINGS } from '../ko-scratch.ts';
import { MaterialTiles } from './material-tiles.tsx';
import { MessageLine, Section } from './parts.tsx';
import styles from './scratch.module.css';

const PICKER_ICONS = { photo: ImagePlus, video: Film, doc: FileText, page: Newspaper };

function Picker({ kind }: { kind: keyof typeof PICKER_ICONS }) {
  const input = useRef<HTMLInputElement>(null);
  const Icon = PICKER_ICONS[kind];
  return (
    <>
      <Button icon={<Icon size={15} />} onClick={() => input.current?.click()}>
        {INPUT.pickers[kind]}
      </Button>
      <FileField
        ref={input}
        title={INPUT.pickers[kind]}
        endings={FILE_ENDINGS[kind === 'page' ? 'photo' : kind]}
        several={kind !== 'doc'}
        onFiles={(files) => void dropFiles(files, { asPages: kind === 'page' })}
      />
    </>
  );
}

/** A pasted link is read immediately, a typed one after Enter. */
function LinkField({
  label,
  hint,
  read,
}: {
  label: string;
  hint: string;
  read(url: string): Promise<boolean>;
}) {
  const [url, setUrl] = useState('');
  const [isReading, setReading] = useState(false);
  async function start(wanted: string) {
    if (!wanted.trim()) return;
    setUrl(wanted);
    setReading(true);
    if (await read(wanted)) setUrl('');
    setReading(false);
  }
  return (
    <div className={styles.row}>
      <TextField
        label={label}
        placeholder={hint}
        icon={<Link2 size={15} />}
        value={url}
        onChange={setUrl}
        onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && void start(url)}
        onPaste={(event) => {
          const [pasted] = /https?:\/\/\S+/.exec(event.clipboardData.getData('text')) ?? [];
          if (!pasted) return;
          event.preventDefault();
          void start(pasted);
        }}
      />
      {url.trim() && (
        <Button busy={isReading} onClick={() => void start(url)}>
          {INPUT.readLink}
        </Button>
      )}
    </div>
  );
}

interface TakenProps {
  icon: ReactNode;
  name: string;
  size: string;
  /** Only the beginning of the text was read. */
  isCut?: boolean;
  dropLabel: string;
  onDrop(): void;
}

function Taken({ icon, name, size, isCut, dropLabel, onDrop }: TakenProps) {
  return (
    <div className={styles.taken} data-cut={isCut}>
      {icon}
      <span>{name}</span>
      <small className="figures">{size}</small>
      <IconButton icon={<X size={15} />} label={dropLabel} onClick={onDrop} />
    </div>
  );
}

const TakenLink = ({
  link,
  onDrop,
}: {
  link: { url: string; title?: string; text: string };
  onDrop(): void;
}) => (
  <Taken
    icon={<Link2 size={15} />}
    name={link.title ?? link.url}
    size={INPUT.letters(link.text.length)}
    dropLabel={INPUT.dropLink}
    onDrop={onDrop}
  />
);

/** Also takes 2만 5천 원, which is shown in digits once the user goes on. */
function PriceField({
  label,
  value,
  onChange,
}: {
  label: string;
  value: number | undefined;
  onChange(value: number | undefined): void;
}) {
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <TextField
      label={label}
      icon={<small>{label}</small>}
      inputMode="numeric"
      maxLength={13}
      value={typed ?? value?.toLocaleString('ko') ?? ''}
      onChange={(text) => {
        setTyped(text);
        // 1000/80 is a deposit and a rent, and one of them alone would be a wrong price.
        const price = text.includes('/') ? 0 : priceOf(text.replace(/\s*원?\s*$/, '원'));
        onChange(price || undefined);
      }}
      onBlur={() => setTyped(null)}
    />
  );
}

/** Shown for videos that can name a price, and when a link has already told one. */
export function ProductFields() {
  const subject = useStore(page, ({ template }) => template.subject);
  const product = useStore(page, ({ input }) => input.product);
  if (!product && subject !== 'product' && subject !== 'place') return null;
  const edit = (change: ProductFacts) => editInput({ product: { ...product, ...change } });
  return (
    <div className={styles.product}>
      <TextField
        label={INPUT.productName}
        icon={<small>{INPUT.productName}</small>}
        maxLength={PRODUCT_NAME_MAX}
        value={product?.name ?? ''}
        onChange={(name) => edit({ name })}
      />
      {(['price', 'sale'] as const).map((key) => (
        <PriceField
          key={key}
          label={INPUT[key]}
          value={product?.[key]}
          onChange={(value) => edit({ [key]: value })}
        />
      ))}
    </div>
  );
}

export function ItemFields() {
  const items = useStore(page, (state) => state.items);
  return items.map(({ name, link }, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: an item is its place in the ranking
    <div key={index} className={styles.item}>
      <TextField
        label={INPUT.item(index + 1)}
        icon={<small>{INPUT.item(index + 1)}</small>}
        maxLength={PRODUCT_NAME_MAX}
        value={name}
        onChange={(typed) => editItem(index, { name: typed })}
      />
      {link ? (
        <TakenLink link={link} onDrop={() => editItem(index, { link: undefined })} />
      ) : (
        <LinkField
          label={INPUT.itemLink(index + 1)}
          hint={INPUT.itemLinkHint}
          read={(url) => readItemLink(index, url)}
        />
      )}
    </div>
  ));
}

export function InputSection() {
  const input = useStore(page, (state) => state.input);
  const template = useStore(page, (state) => state.template);
  const isReading = useStore(page, ({ reading }) => reading > 0);
  const isBusy = useStore(page, isAwaiting);
  const isEmpty = useStore(page, hasNoInput);
  const mayUndo = useStore(emptied, mayUndoEmptying) && !isBusy;
  const isOver = useFileDrop((files) => dropFiles(files));
  const { text, link, doc, photos } = input;
  return (
    <Section
      title={INPUT.title}
      aside={
        <>
          {inputSummary(input)}{' '}
          {!isEmpty && !isBusy && (
            <Button kind="quiet" onClick={() => emptyWithUndo()}>
              {INPUT.empty}
            </Button>
          )}
          {mayUndo && (
            <Button kind="quiet" onClick={undoEmptying}>
              {INPUT.undoEmpty}
            </Button>
          )}
        </>
      }
    >
      <TextArea
        label={INPUT.text}
        rows={3}
        maxLength={SCRATCH_TEXT_MAX}
        placeholder={INPUT.example(template.example)}
        value={text}
        onChange={(typed) => editInput({ text: typed })}
      />
      {link ? (
        <TakenLink link={link} onDrop={dropLink} />
      ) : (
        <LinkField label={INPUT.link} hint={INPUT.linkHint} read={readInputLink} />
      )}
      <div className={styles.drop} data-over={isOver || undefined}>
        {isReading && <Spinner />}
        <span>{isReading ? SETTINGS.reading : INPUT.drop(!isChurch())}</span>
        <Picker kind="photo" />
        <Picker kind={isChurch() ? 'page' : 'video'} />
        <Picker kind="doc" />
      </div>
      <MessageLine at="input" />
      {doc && (
        <Taken
          icon={<FileText size={15} />}
          name={doc.name}
          size={
            doc.pages
              ? INPUT.pages(doc.pages)
              : (doc.truncated ? INPUT.firstLetters : INPUT.letters)(doc.text?.length ?? 0)
          }
          isCut={doc.truncated}
          dropLabel={INPUT.dropDoc}
          onDrop={() => editInput({ doc: undefined })}
        />
      )}
      <MaterialTiles input={input} />
      {template.subject === 'product' && photos.length > 0 && !photos.some((photo) => photo.product) && (
        <p className={styles.note}>{INPUT.markHint}</p>
      )}
    </Section>
  );
}
