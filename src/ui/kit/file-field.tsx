import type { Ref } from 'react';

interface FileFieldProps {
  ref: Ref<HTMLInputElement>;
  /** What the dialog asks for. */
  title: string;
  /** With their dots. */
  endings: readonly string[];
  several?: boolean;
  onFiles(files: File[]): void;
}

/** The hidden field behind a button that lets the user choose files. A click on it shows the system's dialog. */
export const FileField = ({ ref, title, endings, several, onFiles }: FileFieldProps) => (
  <input
    ref={ref}
    type="file"
    title={title}
    accept={endings.join()}
    multiple={several}
    hidden
    onChange={({ target }) => {
      const files = [...(target.files ?? [])];
      // So that the same file can be chosen again.
      target.value = '';
      if (files.length > 0) onFiles(files);
    }}
  />
);
