/** What a practice for horses sees, as often as it sees it, with what it uses and bills for it. */
export interface ClinicalCase {
  /** Out of 100 visits. */
  readonly share: number;
  /**
   * Short label for the kind of visit. It differs from case to case here, but it isn't the
   * diagnosis and needn't match a service category.
   */
  readonly tag: string;
  /**
   * Written in the words of an owner, while the next two fields hold what the veterinarian finds
   * and concludes.
   */
  readonly chiefComplaint: string;
  /**
   * Has to bear out the diagnosis below it: the follicle of 38 mm, for example, goes with an
   * ovulation expected within 24 to 36 hours.
   */
  readonly physicalExam: string;
  /**
   * Required even when nothing is wrong; the vaccination case says 'Hígido'.
   */
  readonly diagnosis: string;
  /**
   * Names treatments and intervals in prose only. Where it mentions a drug or a procedure, as the
   * colic case does with mineral oil given by tube, the lists of products and services should name
   * it as well, or the record and the bill tell different stories.
   */
  readonly treatmentPlan: string;
  /** Codes of services and exams. */
  readonly services: readonly string[];
  /** Names of products; the first is always used, each other now and then. */
  readonly products: readonly string[];
  /** A whole stable is treated in one visit. */
  readonly isForHerds?: boolean;
}

/**
 * The shares add up to 100 (24 + 15 + 13 + 13 + 11 + 12 + 7 + 5), so raising one means lowering
 * another if they are to stay percentages. Codes must exist in SERVICES or EXAMS and names in
 * PRODUCTS; both are plain strings, so the type checker won't notice a misspelt one. The order of
 * products within a case counts, since the first is the one always used: the vaccination case
 * always takes the influenza vaccine, and the rabies vaccine only sometimes. Only vaccination and
 * parasite control are done for whole herds; the other cases leave the flag out.
 */
export const CLINICAL_CASES: readonly ClinicalCase[] = [
  {
    share: 24,
    tag: 'Vacinação',
    chiefComplaint: 'Vacinação anual.',
    physicalExam: 'Sem alterações. Apto para vacinação.',
    diagnosis: 'Hígido',
    treatmentPlan: 'Repouso de 48 horas. Reforço em um ano.',
    services: ['SRV-0002'],
    products: [
      'Vacina influenza, tétano e encefalomielite',
      'Vacina antirrábica',
      'Vacina herpesvírus equino',
    ],
    isForHerds: true,
  },
  {
    share: 15,
    tag: 'Preventivo',
    chiefComplaint: 'Controle parasitário.',
    physicalExam: 'Escore corporal 6. Pelagem opaca.',
    diagnosis: 'Carga parasitária moderada',
    treatmentPlan: 'Vermifugar e repetir o exame de fezes em 14 dias.',
    services: ['SRV-0001', 'LAB-0003'],
    products: ['Ivermectina pasta', 'Moxidectina gel'],
    isForHerds: true,
  },
  {
    share: 13,
    tag: 'Urgência',
    chiefComplaint: 'Cólica desde a madrugada, rolando no chão.',
    physicalExam:
      'Taquicardia, motilidade reduzida no quadrante inferior esquerdo. Refluxo ausente à sondagem.',
    diagnosis: 'Cólica por compactação de cólon maior',
    treatmentPlan: 'Analgesia, fluidoterapia e óleo mineral por sonda. Jejum e reavaliação em 4 horas.',
    services: ['SRV-0003', 'SRV-0006'],
    products: [
      'Flunixina meglumina 50 mg/mL',
      'Ringer com lactato',
      'Óleo mineral',
      'Xilazina 100 mg/mL',
      'Equipo',
    ],
  },
  {
    share: 13,
    tag: 'Exame',
    chiefComplaint: 'Claudicação do membro anterior direito ao trote.',
    physicalExam: 'Claudicação grau 3 de 5. Teste de flexão do boleto positivo.',
    diagnosis: 'Osteoartrite da articulação metacarpofalângica',
    treatmentPlan: 'Infiltração articular, repouso por 10 dias e retorno gradual ao trabalho.',
    services: ['SRV-0001', 'IMG-0001'],
    products: ['Fenilbutazona 200 mg/mL', 'Triancinolona 40 mg/mL', 'Ácido hialurônico'],
  },
  {
    share: 11,
    tag: 'Odontologia',
    chiefComplaint: 'Derruba a ração e balança a cabeça com a embocadura.',
    physicalExam: 'Pontas de esmalte e gancho rostral no segundo pré-molar.',
    diagnosis: 'Má oclusão dentária',
    treatmentPlan: 'Odontoplastia sob sedação. Nova avaliação em 12 meses.',
    services: ['SRV-0004'],
    products: ['Detomidina 10 mg/mL', 'Butorfanol 10 mg/mL', 'Luva de procedimento'],
  },
  {
    share: 12,
    tag: 'Reprodução',
    chiefComplaint: 'Acompanhamento do cio para inseminação.',
    physicalExam: 'Folículo de 38 mm no ovário direito, edema uterino grau 3.',
    diagnosis: 'Cio com ovulação prevista para 24 a 36 horas',
    treatmentPlan: 'Induzir a ovulação e inseminar. Diagnóstico de gestação em 14 dias.',
    services: ['SRV-0005', 'IMG-0002'],
    products: ['Deslorelina', 'Luva de palpação', 'Cloprostenol'],
  },
  {
    share: 7,
    tag: 'Retorno',
    chiefComplaint: 'Retirada de pontos e troca de curativo.',
    physicalExam: 'Ferida limpa, com tecido de granulação sadio.',
    diagnosis: 'Ferida em cicatrização',
    treatmentPlan: 'Manter o curativo por mais 7 dias.',
    services: ['SRV-0007'],
    products: ['Atadura elástica', 'Clorexidina 2%', 'Compressa de gaze'],
  },
  {
    share: 5,
    tag: 'Cirurgia',
    chiefComplaint: 'Castração eletiva.',
    physicalExam: 'Testículos na bolsa escrotal. Apto para anestesia.',
    diagnosis: 'Macho inteiro, orquiectomia eletiva',
    treatmentPlan: 'Antibiótico por 5 dias e caminhada diária a partir do segundo dia.',
    services: ['SRV-0008'],
    products: [
      'Cetamina 100 mg/mL',
      'Xilazina 100 mg/mL',
      'Penicilina benzatina',
      'Fio de náilon',
      'Flunixina meglumina 50 mg/mL',
    ],
  },
];
