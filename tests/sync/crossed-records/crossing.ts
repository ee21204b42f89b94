import { type EncounterForm, encounterToForm } from '@/encounters/workspace/model/encounter-form.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import { asPlainObject, type PlainObject } from '@/lib/values.ts';
import { aClient, anEncounter, anEncounterItem, aUserWho } from '../../support/records.ts';
import type { Device } from '../installation/device.ts';

export type Program = Parameters<Parameters<Device['run']>[0]>[0];

/** What somebody does to the records that were made for one pair; all of their ids hold this one. */
export type Work = (program: Program, id: string) => Promise<unknown>;

/** What two people may do to records of one kind without knowing of each other. */
export interface Crossing {
  /** Makes the records as both have them before. */
  begin: Work;
  /** Every two of them are crossed, each with itself too. */
  works: Readonly<Record<string, Work>>;
  /** What the clinic's owner would call wrong once both devices have met. */
  findWrong(program: Program, pair: CrossedPair): Promise<string[]>;
}

export interface CrossedPair {
  id: string;
  /** The names of the works. What the stable did is later. */
  office: string;
  stable: string;
  /** Somebody had to decide between two versions, and kept that of their own device. */
  isAsked: boolean;
  /** All records of the device by kind and id, as all devices must have them. */
  records: Readonly<Record<string, PlainObject>>;
}

export const USER = aUserWho(...PERMISSION_CATALOG.map(({ code }) => code));
export const BY = {
  actor: { id: USER.id, login: USER.login },
  userPermissions: [...USER.permissionSnapshot],
};

/** For works that must not be refused: the pair would show nothing. */
export async function done<Answer extends { success: boolean }>(answer: Promise<Answer>): Promise<Answer> {
  const given = await answer;
  if (!given.success) throw new Error(JSON.stringify(given));
  return given;
}

export const inTurn =
  (...works: readonly Work[]): Work =>
  async (program, id) => {
    for (const work of works) await work(program, id);
  };

export async function addClient({ records }: Program, id: string, name: string): Promise<void> {
  await records.clients.change(id, () => aClient({ id, name }));
}

/** A visit of this price, still open. */
export async function openVisit(
  { container, records }: Program,
  visit: { id: string; clientId: string; animalIds?: string[] },
  price = 100,
): Promise<void> {
  const clientName = (await container.clients.getById(visit.clientId))?.name ?? '';
  await records.encounters.change(visit.id, () =>
    anEncounter({ animalIds: [], animalNames: [], ...visit, clientName, encounterNumber: visit.id }),
  );
  const item = anEncounterItem({ encounterId: visit.id, unitPrice: price, totalPrice: price });
  await done(container.encountersUseCases.mutateEncounterItem.addItem({ item }));
}

/** As its form is saved, with this typed into it. */
export const saveVisit =
  (
    typed: Partial<EncounterForm> | ((opened: EncounterForm) => Partial<EncounterForm>),
    boosters: Readonly<Record<string, string>> = {},
  ): Work =>
  async ({ container }, encounterId) => {
    const opened = encounterToForm((await container.encounters.getById(encounterId)) ?? anEncounter());
    const changes = typeof typed === 'function' ? typed(opened) : typed;
    const edited = { opened, typed: Object.assign({}, opened, changes) };
    const rights = { ...BY, actorRoleCodes: [], hasFreshReauth: false, vaccinatedBy: null, kmRate: 0 };
    const { saveEncounter } = container.encounterWorkspace;
    await done(saveEncounter.execute({ ...rights, encounterId, edited, boosters }));
  };

/** A visit of this price and its bill; gives the bill's id. */
export async function billVisit(
  program: Program,
  visit: { id: string; clientId: string },
  price = 100,
): Promise<string> {
  await openVisit(program, visit, price);
  const terms = { paymentMethod: 'bank_transfer', settlementMode: 'manual', notes: '' } as const;
  const installments = [{ amount: price, dueAt: '2026-04-10' }];
  const { finalizeEncounter } = program.container.encountersUseCases;
  await done(finalizeEncounter.execute({ ...BY, ...terms, encounterId: visit.id, installments }));
  return `charge_${visit.id}`;
}

export function pay({ container }: Program, chargeId: string, amount: number) {
  const { registerChargePayment } = container.financeiroUseCases;
  const payment = { chargeId, amount, method: 'pix', receivedAt: '', notes: '', user: USER } as const;
  return done(registerChargePayment.execute({ ...payment, overpaymentAction: 'create_credit' }));
}

/** `edits` is what either typed into the form. Of two things in one place both stay, or somebody has to choose. */
export function findLostWords(form: object, edits: readonly object[], isAsked: boolean): string[] {
  const stands = asPlainObject(form);
  return [...new Set(edits.flatMap(Object.keys))].flatMap((field) => {
    const typed = new Set(edits.filter((edit) => field in edit).map((edit) => asPlainObject(edit)[field]));
    if ([...typed].every((text) => typeof text === 'string' && String(stands[field]).includes(text)))
      return [];
    if (typed.size > 1 && !isAsked) return [`nobody was asked which ${field} holds`];
    return typed.has(stands[field]) ? [] : [`${field} is ${stands[field]}, not ${[...typed].join(' or ')}`];
  });
}
