/** One line of a supplier's invoice: only what the test is about. */
export interface NfeLine {
  name: string;
  code?: string;
  ean?: string;
  unit?: string;
  quantity: number;
  unitCost: number;
  cfop?: string;
  /** What is in one unit, as taxes count it. */
  taxed?: { unit: string; quantity: number; ean?: string };
  lots?: readonly { number: string; quantity: number; expiry?: string; made?: string }[];
}

export interface Nfe {
  /** The 44 digits of its key. */
  accessKey?: string;
  number?: string;
  issued?: string;
  supplier?: { name: string; cnpj: string };
  lines: readonly NfeLine[];
  freight?: number;
  discount?: number;
  /** The tax that farms are spared. Not all suppliers take it off the total. */
  sparedTax?: { amount: number; isTakenOff: boolean };
  /** Empty: all is due at once. */
  installments?: readonly { due: string; amount: number; number?: string }[];
  /** As the bills tell it. */
  billDiscount?: number;
}

const SUPPLIER = { name: 'Campo Alto Distribuidora', cnpj: '12884310000157' };

/** The file that a supplier sends with an invoice. */
export function writeNfe(nfe: Nfe): string {
  const { number = '48213', issued = '2026-03-05T10:00:00-03:00', supplier = SUPPLIER } = nfe;
  const { accessKey = accessKeyOf(number), freight = 0, discount = 0, installments = [] } = nfe;
  const { billDiscount = 0, sparedTax } = nfe;
  const products = nfe.lines.reduce((sum, { quantity, unitCost }) => sum + quantity * unitCost, 0);
  const spared = sparedTax?.amount ?? 0;
  const total = (products + freight - discount - (sparedTax?.isTakenOff ? spared : 0)).toFixed(2);
  const bills = installments.map(
    ({ due, amount, number: label }, place) =>
      `<dup><nDup>${label ?? String(place + 1).padStart(3, '0')}</nDup><dVenc>${due}</dVenc><vDup>${amount.toFixed(2)}</vDup></dup>`,
  );
  return `<?xml version="1.0" encoding="UTF-8"?>
<nfeProc versao="4.00"><NFe><infNFe Id="NFe${accessKey}" versao="4.00">
<ide><nNF>${number}</nNF><dhEmi>${issued}</dhEmi></ide>
<emit><CNPJ>${supplier.cnpj}</CNPJ><xNome>${supplier.name}</xNome><enderEmit><xMun>Campinas</xMun><UF>SP</UF></enderEmit></emit>
${nfe.lines.map(writeLine).join('\n')}
<total><ICMSTot><vICMSDeson>${spared}</vICMSDeson><vFrete>${freight}</vFrete><vDesc>${discount}</vDesc><vNF>${total}</vNF></ICMSTot></total>
${bills.length > 0 ? `<cobr><fat><vDesc>${billDiscount}</vDesc></fat>${bills.join('')}</cobr>` : ''}
</infNFe></NFe></nfeProc>`;
}

/** Its key in place of the number, as the authorities give it. */
export function accessKeyOf(number: string): string {
  return `3526031288431000015755001${number.padStart(19, '0')}`;
}

function writeLine(line: NfeLine, place: number): string {
  const { name, code = '', ean = 'SEM GTIN', unit = 'UN', quantity, unitCost, taxed, lots = [] } = line;
  const { cfop = '5102' } = line;
  const traces = lots.map(
    (lot) =>
      `<rastro><nLote>${lot.number}</nLote><qLote>${lot.quantity}</qLote><dFab>${lot.made ?? ''}</dFab><dVal>${lot.expiry ?? ''}</dVal></rastro>`,
  );
  return `<det nItem="${place + 1}"><prod><cProd>${code}</cProd><cEAN>${ean}</cEAN><xProd>${name}</xProd><CFOP>${cfop}</CFOP><uCom>${unit}</uCom><qCom>${quantity}</qCom><vUnCom>${unitCost}</vUnCom><vProd>${(quantity * unitCost).toFixed(2)}</vProd><cEANTrib>${taxed?.ean ?? ean}</cEANTrib><uTrib>${taxed?.unit ?? unit}</uTrib><qTrib>${taxed?.quantity ?? quantity}</qTrib>${traces.join('')}</prod></det>`;
}

/** As suppliers write: boxes, lots with and without dates, one that nobody filled in, and names of their own. */
export const SAMPLE_NFE: Nfe = {
  supplier: { name: 'Campo Alto Distribuidora de Produtos Veterinários Ltda', cnpj: '12884310000157' },
  freight: 48.5,
  lines: [
    {
      name: 'FLUNIXINA MEGLUMINA 50 mg/mL',
      code: 'PRD-0019',
      ean: '7896017919311',
      unit: 'CX',
      quantity: 4,
      unitCost: 868,
      taxed: { unit: 'FR', quantity: 48 },
      lots: [{ number: '24107B', quantity: 48, made: '2025-08-01', expiry: '2027-08-31' }],
    },
    {
      name: 'IVERMECTINA PASTA',
      code: 'IV01',
      unit: 'SER',
      quantity: 20,
      unitCost: 16.4,
      lots: [{ number: 'X', quantity: 0 }],
    },
    {
      name: 'SERINGA DESCARTAVEL 20ML SEM AGULHA C/100',
      code: 'SR20',
      unit: 'CX',
      quantity: 5,
      unitCost: 74,
    },
    {
      name: 'VACINA GARROTILHO DOSE',
      code: 'VG10',
      unit: 'CX',
      quantity: 2,
      unitCost: 340,
      taxed: { unit: 'DOSE', quantity: 20 },
      lots: [{ number: 'VT2604', quantity: 20, expiry: '2026-12-31' }],
    },
    { name: 'ACIDO HIALURONICO 10MG/ML SERINGA 2ML', unit: 'SER', quantity: 5, unitCost: 212 },
  ],
  installments: [
    { due: '2026-04-05', amount: 3000 },
    { due: '2026-05-05', amount: 2958.5 },
  ],
};
