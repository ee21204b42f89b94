import type { ReactNode } from 'react';
import { FormGrid } from '../layout/containers.tsx';

/** A titled group of a form's fields; the title stands beside them where the window is wide. */
export function FormSection({ title, children }: { title: ReactNode; children: ReactNode }) {
  return (
    <section className="erp-form-section">
      <h3>{title}</h3>
      <FormGrid>{children}</FormGrid>
    </section>
  );
}
