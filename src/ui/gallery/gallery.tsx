/*
 * Lays out the samples on one page: three columns of smaller pieces, then the record and the long
 * list at full width. It holds no state and passes no props to the samples, so each one keeps its
 * own selection, search or counter. `ToastStack` is mounted once for the page, beside the samples
 * rather than inside one.
 */
import { Page, PageHeader } from '../layout/page.tsx';
import { ToastStack } from '../toasts/toast-stack.tsx';
import { ButtonSamples } from './button-samples.tsx';
import { DialogSamples } from './dialog-samples.tsx';
import { FieldSamples } from './field-samples.tsx';
import { FigureSamples } from './figure-samples.tsx';
import { LongListSample } from './long-list-sample.tsx';
import { RecordSample } from './record-sample.tsx';
import { StateSamples } from './state-samples.tsx';
import { TableSamples } from './table-samples.tsx';
import { ToastSamples } from './toast-samples.tsx';
import './gallery.css';

/** Every component of the kit in its states, for looking at and for the browser tests. */
export default function Gallery() {
  // `Page` renders a `main` here by default, which is why the page nested in `RecordSample` asks
  // for a `div`.
  return (
    <Page className="gallery">
      <PageHeader
        kicker="Sistema visual"
        title="Componentes"
        description="Todas as peças, em seus estados."
      />
      <div className="gallery__columns">
        <div>
          <ButtonSamples />
          <FieldSamples />
          <FigureSamples />
        </div>
        <div>
          <TableSamples />
          <StateSamples />
        </div>
        <div>
          <DialogSamples />
          <ToastSamples />
        </div>
      </div>
      <RecordSample />
      <LongListSample />
      <ToastStack />
    </Page>
  );
}
