import type { ChangeEvent, Ref } from 'react';

export interface HiddenFileInputProps {
  /** Its `click()` opens the file picker. */
  triggerRef: Ref<HTMLInputElement>;
  accept?: string | undefined;
  onChange: (file: File) => unknown;
}

export function HiddenFileInput({ triggerRef, accept, onChange }: HiddenFileInputProps) {
  function pick(event: ChangeEvent<HTMLInputElement>) {
    const file = event.target.files?.[0];
    // Otherwise picking the same file again would change nothing, and nothing would happen.
    event.target.value = '';
    if (file) onChange(file);
  }
  return (
    <input
      ref={triggerRef}
      type="file"
      accept={accept}
      onChange={pick}
      hidden
      tabIndex={-1}
      aria-hidden="true"
    />
  );
}
