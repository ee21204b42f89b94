/*
 * Crosses records that are merely registered, corrected and deleted: suppliers, services and
 * reproduction sheets. `crossRegistry` makes a crossing from a registry's writer, reader and table
 * of edits, and its check looks up the works' names in that same table. The sheets extend the
 * result with scans and foalings, which need a check of their own that runs before the general
 * one.
 */
import { normalizeServiceRecord } from '@/catalog/model/billables.ts';
import { normalizeReproductionFicha } from '@/clinical/model/reproduction.ts';
import {
  createExamForm,
  createFoalingForm,
  type ExamForm,
  withExam,
  withFoaling,
} from '@/clinical/model/reproduction-forms.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { normalizeSupplier } from '@/purchasing/model/supplier.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import { type Crossing, findLostWords, type Program, type Work } from './crossing.ts';

interface Registered {
  id: string;
  deletedAt?: string | null;
}

/**
 * `writer` and `find` take the program each time, because one registry serves both devices and the
 * check after they met.
 */
interface Registry<Entity> {
  writer(program: Program): RecordWriter<Entity>;
  create(known: { id: string }): Entity;
  find(program: Program, id: string): Promise<Entity | undefined>;
  /** What people correct in it. Two of one field ask somebody which of them holds. */
  edits: Readonly<Record<string, object>>;
}

const NOTES = { note: { notes: 'Só às quartas' }, otherNote: { notes: 'Pedir nota' } };

/** A record that people register, correct and delete, and nothing else. */
function crossRegistry<Entity extends Registered>(registry: Registry<Entity>): Crossing {
  const { writer, create, find, edits } = registry;
  // Lays the typed fields over the stored record, or over a new one if there is none; so `begin`
  // can create the record by typing nothing.
  const change = (program: Program, id: string, typed: object) =>
    writer(program).change(id, (stored) => ({ ...(stored ?? create({ id })), ...typed }));
  return {
    begin: (program, id) => change(program, id, {}),
    works: {
      ...Object.fromEntries(
        Object.entries(edits).map(([name, typed]) => [name, (program, id) => change(program, id, typed)]),
      ),
      // Isn't part of `edits`, and the check relies on that: a name without an edit means that
      // nothing was typed.
      remove: (program, id) => change(program, id, { deletedAt: new Date().toISOString() }),
    },
    async findWrong(program, { id, office, stable, isAsked }) {
      const record = await find(program, id);
      if (!record) return ['it is gone'];
      const typed = [office, stable].flatMap((name) => edits[name] ?? []);
      // A deletion holds only if neither side edited. Unlike with products, the order doesn't
      // matter: an edit in the office brings back what the stable deleted later.
      const isDeleted = typed.length === 0;
      // Two values for one field need somebody to have been asked, unless the text that stands
      // contains both.
      return [
        ...(Boolean(record.deletedAt) === isDeleted ? [] : [`it is ${isDeleted ? 'back' : 'deleted'}`]),
        ...findLostWords(record, typed, isAsked),
      ];
    },
  };
}

export const SUPPLIERS = crossRegistry({
  writer: ({ records }) => records.suppliers,
  create: normalizeSupplier,
  find: ({ container }, id) => container.suppliers.getById(id),
  edits: {
    ...NOTES,
    ...{ phone: { phone: '3133334444' }, otherPhone: { phone: '3133335555' }, move: { city: 'Itu' } },
  },
});

export const SERVICES = crossRegistry({
  writer: ({ records }) => records.serviceRecords,
  // `known` comes last so that the id given by the pair is kept.
  create: (known) => normalizeServiceRecord({ name: 'Consulta', salePrice: 100, ...known }),
  find: ({ container }, id) => container.serviceRecords.getById(id),
  edits: { ...NOTES, raise: { salePrice: 120 }, rename: { name: 'Consulta a campo' } },
});

const fichas = crossRegistry({
  writer: ({ records }) => records.reproductionFichas,
  create: normalizeReproductionFicha,
  find: async ({ container }, id) => normalizeReproductionFicha(await container.reproducaoKV.get(id)),
  edits: {
    ...{ remark: { observacoes: 'Égua arisca' }, otherRemark: { observacoes: 'Usar sedação' } },
    ovulate: { dataOvulacao: '2026-04-01' },
  },
});

/**
 * The default sheet steps in when the device has none stored. Each call fills a fresh foaling
 * form, so the trouble is the one thing that differs between the two works.
 */
const foal =
  (trouble: string): Work =>
  ({ records }, id) =>
    records.reproductionFichas.change(id, (ficha = normalizeReproductionFicha({ id })) =>
      withFoaling(ficha, { ...createFoalingForm(), intercorrencias: trouble }),
    );

/** What two people correct in one scan of the mare. */
const FINDINGS = {
  remarkScan: { observacoes: 'Corno direito' },
  remarkScanToo: { observacoes: 'Cisto no corno esquerdo' },
  measureScan: { foliculoDominante: '38' },
};

const correctScan =
  (typed: Partial<ExamForm>): Work =>
  ({ records }, id) =>
    records.reproductionFichas.change(id, (stored) => {
      const ficha = normalizeReproductionFicha(stored ?? { id });
      // The form opens with the first exam, and `typed` is handed over once more by itself,
      // telling what was corrected from what the form merely showed.
      return withExam(ficha, { ...createExamForm(ficha.exames[0]), ...typed }, typed);
    });

/**
 * The keys must equal the names of the works, because the check finds the expected text by them.
 */
const TROUBLES = { foal: 'Placenta retida', foalToo: 'Distocia' };

/** Both may have been there when the foal was born. */
export const FICHAS: Crossing = {
  ...fichas,
  async begin(program, id) {
    await fichas.begin(program, id);
    // Saves a scan with nothing typed, so that both devices later correct the same one and don't
    // each add their own.
    await correctScan({})(program, id);
  },
  works: {
    ...fichas.works,
    remarkScan: correctScan(FINDINGS.remarkScan),
    remarkScanToo: correctScan(FINDINGS.remarkScanToo),
    measureScan: correctScan(FINDINGS.measureScan),
    foal: foal(TROUBLES.foal),
    foalToo: foal(TROUBLES.foalToo),
  },
  async findWrong(program, pair) {
    const ficha = normalizeReproductionFicha(await program.container.reproducaoKV.get(pair.id));
    const { parto, exames } = ficha;
    // If both recorded the foaling, the one that remains has to hold both troubles.
    const lost = Object.entries(TROUBLES).filter(
      ([work, trouble]) =>
        [pair.office, pair.stable].includes(work) && !parto?.intercorrencias.includes(trouble),
    );
    if (lost.length > 0) return lost.map(([, trouble]) => `"${trouble}" is lost`);
    const typed = [pair.office, pair.stable].flatMap((work) =>
      isKeyOf(FINDINGS, work) ? [FINDINGS[work]] : [],
    );
    // Compared with the scan's form and not with the sheet, which has an `observacoes` of its own.
    if (typed.length > 0) return findLostWords(createExamForm(exames[0]), typed, pair.isAsked);
    // Once a foal is recorded the general check is skipped: it knows no edit named `foal` and
    // would expect the sheet to be deleted.
    return parto ? [] : fichas.findWrong(program, pair);
  },
};
