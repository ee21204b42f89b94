import type { ChangeEvent, Ref } from 'react';

export interface HiddenFileInputProps {
  /** Its `click()` opens the file picker. */
  triggerRef: Ref<HTMLInputElement>;
  accept?: string | undefined;
  multiple?: boolean | undefined;
  /** Once for each file. */
  onChange: (file: File) => unknown;
}

export function HiddenFileInput({ triggerRef, accept, multiple, onChange }: HiddenFileInputProps) {
  function pick(event: ChangeEvent<HTMLInputElement>) {
    const files = [...(event.target.files ?? [])];
    // Otherwise picking the same file again would change nothing, and nothing would happen.
    event.target.value = '';
    for (const file of files) onChange(file);
  }
  return (
    <input
      ref={triggerRef}
      type="file"
      accept={accept}
      multiple={multiple}
      onChange={pick}
      hidden
      tabIndex={-1}
      aria-hidden="true"
    />
  );
}
