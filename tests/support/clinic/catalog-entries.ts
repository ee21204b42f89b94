/**
 * Holds the fixed lists from which the made-up practice gets its stock and prices: services,
 * exams, products and the makers of those products. createCatalog gives the rows their ids,
 * crosses every product with every manufacturer and works out sale prices and lots for the result,
 * so a product row holds only what can't be derived. CLINICAL_CASES points back at services and
 * exams by code and at products by name, which makes those texts keys and not mere labels. The
 * order of rows matters too, since ids are drawn and product codes counted along it.
 */
export interface ServiceEntry {
  /**
   * A clinical case lists service and exam codes together in one array, so a code must be unique
   * across SERVICES and EXAMS, not just within its own list.
   */
  readonly code: string;
  readonly name: string;
  readonly category: string;
  /**
   * Stated outright, whereas a product's sale price is computed from its cost and a markup.
   */
  readonly salePrice: number;
}

/**
 * Each of these codes is used by at least one clinical case, so changing one here needs the same
 * change in CLINICAL_CASES.
 */
export const SERVICES: readonly ServiceEntry[] = [
  { code: 'SRV-0001', name: 'Consulta', category: 'Clínica', salePrice: 320 },
  { code: 'SRV-0002', name: 'Aplicação de vacina', category: 'Preventivo', salePrice: 60 },
  { code: 'SRV-0003', name: 'Atendimento de urgência', category: 'Clínica', salePrice: 780 },
  { code: 'SRV-0004', name: 'Odontoplastia', category: 'Odontologia', salePrice: 650 },
  { code: 'SRV-0005', name: 'Inseminação artificial', category: 'Reprodução', salePrice: 480 },
  { code: 'SRV-0006', name: 'Sondagem nasogástrica', category: 'Clínica', salePrice: 260 },
  { code: 'SRV-0007', name: 'Curativo', category: 'Clínica', salePrice: 140 },
  { code: 'SRV-0008', name: 'Orquiectomia', category: 'Cirurgia', salePrice: 1450 },
];

/**
 * Without "as const" the type of each row would widen to string, and the records built from these
 * rows would lose the two exact values.
 */
export const EXAMS = [
  { code: 'LAB-0001', name: 'Hemograma completo', type: 'LABORATORIAL', baseCost: 28, salePrice: 75 },
  { code: 'LAB-0002', name: 'Anemia infecciosa equina', type: 'LABORATORIAL', baseCost: 22, salePrice: 60 },
  { code: 'LAB-0003', name: 'Contagem de ovos nas fezes', type: 'LABORATORIAL', baseCost: 12, salePrice: 45 },
  { code: 'IMG-0001', name: 'Radiografia digital', type: 'IMAGEM', baseCost: 35, salePrice: 190 },
  { code: 'IMG-0002', name: 'Ultrassonografia transretal', type: 'IMAGEM', baseCost: 20, salePrice: 180 },
] as const;

/**
 * One row stands for a product whoever makes it; the manufacturer is added later, when
 * StockedProduct extends this shape.
 */
export interface ProductEntry {
  /**
   * Must match the text in CLINICAL_CASES letter for letter, accents and strength included. It
   * isn't unique in the finished catalog, where each manufacturer has a product of this name.
   */
  readonly name: string;
  /**
   * More than a label in one case: toProduct marks a product as controlled when this is exactly
   * 'Anestésico'.
   */
  readonly category: string;
  readonly unit: string;
  /** Of one stock unit. */
  readonly baseCost: number;
  /**
   * Left out for materials such as gloves and syringes; toProduct then writes an empty string.
   */
  readonly form?: string;
}

/**
 * Multiplies the catalog: 37 products from 3 makers become 111 stocked products, and a fourth
 * maker would make it 148 and shift nearly all product codes.
 */
export const MANUFACTURERS = [
  'Laboratório Campo Novo',
  'Laboratório Serra Azul',
  'Laboratório Três Rios',
] as const;

/**
 * The place in this list decides the codes: the first row gets PRD-0001 to PRD-0003, one for each
 * manufacturer, the second PRD-0004 to PRD-0006. A row put in the middle renumbers all that
 * follow, while one added at the end leaves the earlier codes alone.
 */
export const PRODUCTS: readonly ProductEntry[] = [
  {
    name: 'Vacina influenza, tétano e encefalomielite',
    category: 'Vacina',
    unit: 'DOSE',
    baseCost: 58,
    form: 'vacina',
  },
  { name: 'Vacina antirrábica', category: 'Vacina', unit: 'DOSE', baseCost: 9, form: 'vacina' },
  { name: 'Vacina herpesvírus equino', category: 'Vacina', unit: 'DOSE', baseCost: 49, form: 'vacina' },
  { name: 'Vacina garrotilho', category: 'Vacina', unit: 'DOSE', baseCost: 31, form: 'vacina' },
  { name: 'Ivermectina pasta', category: 'Antiparasitário', unit: 'SER', baseCost: 14, form: 'pasta' },
  { name: 'Moxidectina gel', category: 'Antiparasitário', unit: 'SER', baseCost: 46, form: 'gel' },
  {
    name: 'Flunixina meglumina 50 mg/mL',
    category: 'Anti-inflamatório',
    unit: 'FR',
    baseCost: 64,
    form: 'injetavel',
  },
  {
    name: 'Fenilbutazona 200 mg/mL',
    category: 'Anti-inflamatório',
    unit: 'FR',
    baseCost: 52,
    form: 'injetavel',
  },
  {
    name: 'Dexametasona 2 mg/mL',
    category: 'Anti-inflamatório',
    unit: 'FR',
    baseCost: 18,
    form: 'injetavel',
  },
  {
    name: 'Triancinolona 40 mg/mL',
    category: 'Anti-inflamatório',
    unit: 'AMP',
    baseCost: 39,
    form: 'injetavel',
  },
  { name: 'Dipirona 500 mg/mL', category: 'Analgésico', unit: 'FR', baseCost: 16, form: 'injetavel' },
  { name: 'Ácido hialurônico', category: 'Articular', unit: 'SER', baseCost: 210, form: 'injetavel' },
  { name: 'Detomidina 10 mg/mL', category: 'Anestésico', unit: 'FR', baseCost: 118, form: 'injetavel' },
  { name: 'Xilazina 100 mg/mL', category: 'Anestésico', unit: 'FR', baseCost: 37, form: 'injetavel' },
  { name: 'Cetamina 100 mg/mL', category: 'Anestésico', unit: 'FR', baseCost: 44, form: 'injetavel' },
  { name: 'Butorfanol 10 mg/mL', category: 'Anestésico', unit: 'FR', baseCost: 165, form: 'injetavel' },
  { name: 'Penicilina benzatina', category: 'Antibiótico', unit: 'FR', baseCost: 27, form: 'injetavel' },
  { name: 'Ceftiofur 1 g', category: 'Antibiótico', unit: 'FR', baseCost: 73, form: 'po' },
  { name: 'Gentamicina 40 mg/mL', category: 'Antibiótico', unit: 'FR', baseCost: 33, form: 'injetavel' },
  { name: 'Enrofloxacino 10%', category: 'Antibiótico', unit: 'FR', baseCost: 41, form: 'injetavel' },
  { name: 'Deslorelina', category: 'Reprodução', unit: 'AMP', baseCost: 92, form: 'injetavel' },
  { name: 'Cloprostenol', category: 'Reprodução', unit: 'AMP', baseCost: 21, form: 'injetavel' },
  { name: 'Ocitocina 10 UI/mL', category: 'Reprodução', unit: 'FR', baseCost: 12, form: 'injetavel' },
  { name: 'Ringer com lactato', category: 'Fluidoterapia', unit: 'BOL', baseCost: 11, form: 'solucao' },
  { name: 'Soro fisiológico 0,9%', category: 'Fluidoterapia', unit: 'BOL', baseCost: 9, form: 'solucao' },
  { name: 'Óleo mineral', category: 'Gastrointestinal', unit: 'L', baseCost: 24, form: 'solucao' },
  { name: 'Omeprazol pasta', category: 'Gastrointestinal', unit: 'SER', baseCost: 58, form: 'pasta' },
  { name: 'Clorexidina 2%', category: 'Antisséptico', unit: 'FR', baseCost: 19, form: 'solucao' },
  { name: 'Iodopovidona', category: 'Antisséptico', unit: 'FR', baseCost: 22, form: 'solucao' },
  { name: 'Atadura elástica', category: 'Material', unit: 'UN', baseCost: 8 },
  { name: 'Compressa de gaze', category: 'Material', unit: 'PCT', baseCost: 13 },
  { name: 'Luva de procedimento', category: 'Material', unit: 'CX', baseCost: 29 },
  { name: 'Luva de palpação', category: 'Material', unit: 'CX', baseCost: 34 },
  { name: 'Fio de náilon', category: 'Material', unit: 'UN', baseCost: 6 },
  { name: 'Seringa 20 mL', category: 'Material', unit: 'UN', baseCost: 1.2 },
  { name: 'Cateter 14G', category: 'Material', unit: 'UN', baseCost: 7 },
  { name: 'Equipo', category: 'Material', unit: 'UN', baseCost: 4 },
];
