import type { ReactNode } from 'react';
import { FormGrid } from '../layout/containers.tsx';

interface FormSectionProps {
  title: ReactNode;
  description?: ReactNode;
  children: ReactNode;
}

/** A titled group of a form's fields; the title stands beside them where the window is wide. */
export function FormSection({ title, description, children }: FormSectionProps) {
  return (
    <section className="erp-form-section">
      <header>
        <h3>{title}</h3>
        {description && <p>{description}</p>}
      </header>
      <FormGrid>{children}</FormGrid>
    </section>
  );
}
