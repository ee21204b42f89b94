/*
 * Lays out the hospital module around the single state from useHospitalState, which is passed to
 * the board, the record and the dialogs. A wide window shows board and record side by side; a
 * narrow one shows the board until a stay is opened, then the record in its place. Loading and
 * failure replace this area, while the ward dialog and the kept drafts are rendered outside it.
 */
import { BedDouble } from 'lucide-react';
import { useBackButton } from '@/app/back-button.ts';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { KeptDrafts } from '@/app/record-drafts.tsx';
import { useHasRoomForBoth, useIsPhone } from '@/app/window-width.ts';
import { EmptyState, FootBar, IconButton, joinClassNames, LoadingWorklist, Page } from '@/ui/index.ts';
import { AdmissionDialog } from './admission-dialog.tsx';
import { AdmitButton } from './admit-button.tsx';
import { HospitalHead } from './hospital-head.tsx';
import { StayBoard } from './stay-board.tsx';
import { StayRecord } from './stay-record.tsx';
import { type HospitalState, useHospitalState } from './use-hospital-state.ts';
import { WardsDialog } from './wards-dialog.tsx';
import './hospital.css';

export function InternacaoModuleScreen() {
  const screen = useHospitalState();
  const hasRoomForBoth = useHasRoomForBoth();
  const isPhone = useIsPhone();
  // These are separate: beside the board a stay can be shown without having been opened, and
  // isOpened matters only where there is no room for both.
  const { shown, isOpened } = screen;
  const showsRecord = hasRoomForBoth || isOpened;
  // With the head gone, a hidden h1 still gives the page its heading. The key of StayRecord joins
  // the stay's id and screen.restored, so another stay or a restoring of drafts mounts the record
  // anew and its forms start from the matching drafts. The admission dialog waits until loading is
  // over.
  return (
    <Page>
      {hasRoomForBoth || !isOpened ? <HospitalHead screen={screen} /> : <h1 className="sr">Internação</h1>}
      {screen.loading ? (
        <LoadingWorklist title="Carregando internações" />
      ) : screen.hasFailed ? (
        <ReadingFailure records="as internações" onRetry={screen.reload} />
      ) : (
        <div className={joinClassNames('hospital-bench', hasRoomForBoth && 'has-both')}>
          {(hasRoomForBoth || !isOpened) && <StayBoard screen={screen} />}
          {showsRecord &&
            (shown ? (
              <StayRecord key={`${shown.id} ${screen.restored}`} screen={screen} stay={shown} />
            ) : (
              <EmptyState
                title="Selecione uma internação"
                description="A ficha detalhada será exibida aqui após a seleção no mural."
              />
            ))}
          {!hasRoomForBoth && isOpened && <BackToBoard screen={screen} />}
        </div>
      )}
      {isPhone && !isOpened && (
        <FootBar>
          <IconButton
            icon={<BedDouble className="icon icon--20" />}
            label="Gerenciar baias"
            disabled={!screen.canEdit}
            onClick={() => screen.setIsManaging(true)}
          />
          <AdmitButton screen={screen} tone="primary" />
        </FootBar>
      )}
      {screen.admission && !screen.loading && <AdmissionDialog screen={screen} {...screen.admission} />}
      {screen.isManaging && <WardsDialog screen={screen} />}
      <KeptDrafts drafts={screen.drafts} name="stays" onRestored={screen.handleRestored} />
    </Page>
  );
}

/**
 * Draws nothing. A hook can't be called conditionally, so this component is mounted only while a
 * record covers the board, and the back button is taken over for just that time.
 */
function BackToBoard({ screen }: { screen: HospitalState }) {
  useBackButton(() => screen.setIsOpened(false));
  return null;
}
