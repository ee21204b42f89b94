/*
 * Prints one sample of each document from a generated clinic, keyed by a name for the case.
 * `listVisits` supplies completed encounters with their items; the first is the base of nearly all
 * single documents, and up to eight go into the dossier. The encounter page and the dossier page
 * do the real rendering, while the helpers below supply the company, the attachments and drawn
 * pictures. Nothing here checks the result: callers get plain HTML strings.
 */
import { normalizeCompanyProfile } from '@/admin/model/company-profile.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { createBatchClose } from '@/finance/model/batch-close.ts';
import { balanceOfCharge } from '@/finance/model/charge-balance.ts';
import { NOTHING_PAID } from '@/finance/model/paid-before.ts';
import { buildBatchCloseDossierHtml } from '@/printing/model/batch-dossier/dossier-page.ts';
import { buildEncounterPrintHtml } from '@/printing/model/encounter-document/encounter-page.ts';
import type { EncounterPrintInput } from '@/printing/model/encounter-document/encounter-print-input.ts';
import { attachmentWithPages, failedAttachment } from '@/printing/model/prepared-attachment.ts';
import { generateClinic } from './clinic/generate-clinic.ts';
import { aCharge, anInstallment } from './records.ts';

/**
 * Passed to the generator and to the dossier's balance, so neither depends on the day of the run.
 */
const TODAY = '2026-03-10T13:00:00.000Z';
const LONG_NAME =
  'Agropecuária e Haras Nossa Senhora Aparecida do Alto da Serra da Bocaina Participações Ltda.';

/** Every kind of document, as a clinic of some history prints it. */
export function printDocuments(): Record<string, string> {
  const visits = listVisits();
  // With a single visit, `second` falls back to the first, so only an empty clinic throws.
  const [visit, second = visit] = visits;
  if (!visit || !second) throw new Error('The sample clinic has no visits.');
  const vet = { userId: 'vet', fullName: 'Marina Prado Leite', crmv: 'CRMV-SP 23456' };
  const common = { company: aCompany(), responsibleVet: vet, printedBy: vet, kmRate: 2.8 };
  // Later spreads win: the shared values, then the first visit's encounter and items, then what
  // the case changes. A key given as `undefined` still overrides, which is how `long-and-bare`
  // loses its company and vet.
  const print = (input: Partial<EncounterPrintInput>) =>
    buildEncounterPrintHtml({ ...common, ...visit, ...input });
  const withStatus = (status: Encounter['status']) => print({ encounter: { ...visit.encounter, status } });
  // Ties the photo and the report to the visit's first animal; `null` ties them to none.
  const id = visit.encounter.animalIds[0] ?? null;
  return {
    completed: print({ preparedAttachments: [aPhoto(id), aReport(id), aMissingReport()] }),
    receipt: print({
      type: 'receipt',
      printedBy: { ...vet, userId: 'desk', fullName: 'Sônia Reis', crmv: '' },
    }),
    quote: print({
      type: 'quote',
      encounter: { ...second.encounter, status: 'quote', financialSnapshot: null },
    }),
    'in-progress': withStatus('in_progress'),
    'batch-pending': withStatus('batch_pending'),
    'batch-finalized': withStatus('batch_finalized'),
    'only-a-report': print({ preparedAttachments: [aReport(null)] }),
    'long-and-bare': print({
      company: undefined,
      responsibleVet: undefined,
      encounter: {
        ...visit.encounter,
        clientName: LONG_NAME,
        animalNames: Array.from({ length: 12 }, (_animal, index) => `Estrela do Sul ${index + 1}`),
        clinicalRecord: {
          ...visit.encounter.clinicalRecord,
          anamnesis: 'Animal com apetite reduzido desde a véspera, em baia, sem acesso ao piquete. '.repeat(
            60,
          ),
        },
      },
      items: Array.from({ length: 45 }, () => visit.items).flat(),
    }),
    dossier: printDossier(visits.slice(0, 8)),
  };
}

/**
 * An encounter together with its own items, in the shape that `print` can spread into its input.
 */
interface Visit {
  encounter: Encounter;
  items: EncounterItem[];
}

function listVisits(): Visit[] {
  const portions = [...generateClinic({ clients: 20, years: 1, today: new Date(TODAY) })];
  // Items are gathered from all portions first, so an encounter finds its items even when they
  // come in another portion.
  const items = portions.flatMap((rows) => rows.encounterItems ?? []);
  return portions
    .flatMap((rows) => rows.encounters ?? [])
    .filter(({ status }) => status === 'completed')
    .map((encounter) => ({ encounter, items: items.filter((item) => item.encounterId === encounter.id) }));
}

function printDossier(visits: readonly Visit[]): string {
  // An encounter without a financial snapshot adds nothing to the sum.
  const total = visits.reduce(
    (sum, { encounter }) => sum + (encounter.financialSnapshot?.totalAmount ?? 0),
    0,
  );
  // The amounts must agree: gross less discount is net. With visits worth 3000, the gross is 3150,
  // the discount 150 and the net 3000. Status and completion time are laid over the new batch, so
  // that it prints as a finished one.
  const batchClose = {
    ...createBatchClose({
      id: 'batch_7qx2',
      batchNumber: 'LOTE-2026-7QX2',
      clientId: 'client_ana',
      clientName: LONG_NAME,
      encounterIds: visits.map(({ encounter }) => encounter.id),
      totalAmount: total,
      grossAmount: total + 150,
      netAmount: total,
      discountAmount: 150,
      discountReason: 'Cliente desde 2014',
      idempotencyKey: '',
      executedByUserId: 'vet',
      now: TODAY,
    }),
    status: 'completed',
    completedAt: TODAY,
  } as const;
  // One of three equal parts is paid, and the charge and its installments must say the same. Of
  // 3000, the charge has 1000 paid and so has installment 1, while 2 and 3 have nothing. They fall
  // due on 2026-03-10, 2026-04-10 and 2026-05-10.
  const charge = aCharge({ total, paidAmount: total / 3, installmentCount: 3 });
  const installments = [1, 2, 3].map((installmentNumber) =>
    anInstallment({
      installmentNumber,
      totalInstallments: 3,
      amount: total / 3,
      totalDue: total / 3,
      paidAmount: installmentNumber === 1 ? total / 3 : 0,
      paidAt: installmentNumber === 1 ? TODAY : null,
      dueAt: `2026-0${installmentNumber + 2}-10`,
    }),
  );
  // The places in the list spread the cases over the visits: the second has a photo and a report,
  // the third a provisional number, the fourth a report alone. With fewer than four visits some of
  // these cases drop out of the dossier.
  return buildBatchCloseDossierHtml({
    batchClose,
    encounterDetails: visits.map(({ encounter, items }, index) => ({
      encounter: { ...encounter, status: 'batch_finalized' },
      items,
      numberIsProvisional: index === 2,
      preparedAttachments: index === 1 ? [aPhoto(null), aReport(null)] : index === 3 ? [aReport(null)] : [],
    })),
    balance: balanceOfCharge({ charge, installments, payments: [], credits: [] }, TODAY),
    company: aCompany(),
    printedBy: { userId: 'user_marina', fullName: 'Marina Prado Leite', crmv: 'CRMV-SP 23456' },
    kmRate: 2.8,
    creditGenerated: 0,
    settlement: NOTHING_PAID,
  });
}

/**
 * Passed through the normalizer, so the pages get the profile in the shape the application works
 * with.
 */
function aCompany() {
  return normalizeCompanyProfile({
    legalName: 'Clínica Equina Serra Azul Ltda.',
    tradeName: 'Clínica Equina Serra Azul',
    cnpj: '12.345.678/0001-95',
    phone: '(19) 3252-0000',
    email: 'contato@example.com',
    street: 'Rodovia dos Tropeiros',
    streetNumber: '1200',
    district: 'Zona Rural',
    city: 'Jaguariúna',
    stateCode: 'SP',
    zipCode: '13910-000',
    pixKey: '12.345.678/0001-95',
    pixKeyType: 'CNPJ',
    technicalResponsibleName: 'Marina Prado Leite',
    footerText: 'Atendimento de urgência 24 horas: (19) 99999-0000',
    logoB: { fileName: 'logo.svg', mimeType: 'image/svg+xml', content: drawing(300, 110, 'Serra Azul') },
  });
}

function aPhoto(animalId: string | null) {
  const source = { id: 'photo', fileName: 'membro.jpg', mimeType: 'image/jpeg', size: 2_400_000, animalId };
  const image = drawing(1600, 1200, 'Membro anterior');
  return {
    ...attachmentWithPages(
      { ...source, description: 'Membro anterior esquerdo', createdAt: TODAY },
      { images: [image] },
    ),
  };
}

/**
 * Three pages in the proportions of A4, each naming its number, so a lost or swapped page can be
 * seen. `size` is only a stated figure and does not follow from the pictures.
 */
function aReport(animalId: string | null) {
  const images = [1, 2, 3].map((page) => drawing(595, 842, `Laudo, página ${page}`));
  const source = {
    id: 'report',
    fileName: 'laudo.pdf',
    mimeType: 'application/pdf',
    size: 184_000,
    animalId,
  };
  return attachmentWithPages({ ...source, description: 'Hemograma', createdAt: TODAY }, { images });
}

/**
 * An attachment that could not be had, with a reason and a detail in place of pages. It is printed
 * next to two good ones in `completed`.
 */
function aMissingReport() {
  const source = { id: 'missing', fileName: 'raio-x.pdf', mimeType: 'application/pdf', size: 90_000 };
  return failedAttachment(source, 'offline_unavailable', 'remote_not_found:404:storage_key');
}

/** A picture whose borders show where something was cut off. */
function drawing(width: number, height: number, text: string): string {
  // A stroke is centred on its path, so a width of 8 around a rectangle set in by 4 reaches
  // exactly to the picture's edge. At a width of 300 the path runs from 4 to 296 and the ink from
  // 0 to 300.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"><rect x="4" y="4" width="${width - 8}" height="${height - 8}" fill="#eef4fa" stroke="#27506e" stroke-width="8"/><text x="50%" y="50%" text-anchor="middle" font-family="Arial" font-size="${width / 14}">${text}</text></svg>`;
  // Must be encoded: the `#` of the colours would otherwise end the data and begin a URL fragment.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}
