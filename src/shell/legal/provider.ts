declare global {
  /** Who offers the system to the clinics, as the legal documents name them. All may be missing. */
  interface ImportMetaEnv {
    readonly VITE_PROVIDER_LEGAL_NAME?: string;
    readonly VITE_PROVIDER_TRADE_NAME?: string;
    /** "CNPJ" or "CPF". */
    readonly VITE_PROVIDER_TAX_ID_LABEL?: string;
    readonly VITE_PROVIDER_TAX_ID?: string;
    readonly VITE_PROVIDER_CITY?: string;
    readonly VITE_PROVIDER_STATE_CODE?: string;
    readonly VITE_PROVIDER_SITE?: string;
    readonly VITE_PROVIDER_CONTACT_EMAIL?: string;
  }
}

export const LEGAL_PROVIDER = {
  legalName: import.meta.env.VITE_PROVIDER_LEGAL_NAME,
  tradeName: import.meta.env.VITE_PROVIDER_TRADE_NAME,
  taxIdLabel: import.meta.env.VITE_PROVIDER_TAX_ID_LABEL,
  taxId: import.meta.env.VITE_PROVIDER_TAX_ID,
  city: import.meta.env.VITE_PROVIDER_CITY,
  stateCode: import.meta.env.VITE_PROVIDER_STATE_CODE,
  site: import.meta.env.VITE_PROVIDER_SITE,
  contactEmail: import.meta.env.VITE_PROVIDER_CONTACT_EMAIL,
};

export type LegalProvider = Readonly<Partial<Record<keyof typeof LEGAL_PROVIDER, string | undefined>>>;

const INNERMOST_BRACKETS = /\[([^[\]]*)\]/g;
const NAME = /\{(\w+)\}/g;

/**
 * "{city}" becomes the provider's city. What stands in square brackets is left out when a name in it isn't set:
 * a contract must not name somebody made up.
 */
export function fillInProvider(text: string, provider: LegalProvider): string {
  const values = new Map(Object.entries(provider).map(([name, value]) => [name, value?.trim() ?? '']));
  const fillIn = (_brackets: string, part: string) => {
    const names = [...part.matchAll(NAME)].map(([, name = '']) => name);
    if (!names.every((name) => values.get(name))) return '';
    return part.replace(NAME, (_name, name: string) => values.get(name) ?? '');
  };
  const filled = text.replace(INNERMOST_BRACKETS, fillIn);
  return filled === text ? text : fillInProvider(filled, provider);
}
