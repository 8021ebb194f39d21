import type { Ref } from 'react';

interface FileFieldProps {
  ref: Ref<HTMLInputElement>;
  title: string;
  endings: readonly string[];
  several?: boolean;
  onFiles(files: File[]): void;
}

/** The hidden file input behind a button. Clicking it opens the system's file dialog. */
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
      // Allows the user to choose the same file again.
      target.value = '';
      if (files.length > 0) onFiles(files);
    }}
  />
);
