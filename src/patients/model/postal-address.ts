import { formatCep } from '@/lib/input-masks.ts';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { firstNonBlankText, type PlainObject } from '@/lib/values.ts';

export interface PostalAddress {
  zipCode: string;
  street: string;
  complement: string;
  district: string;
  city: string;
  stateCode: string;
  ibgeCode: string;
}

export function mapCepReply(reply: PlainObject, digits: string): PostalAddress {
  const read = (name: string) => firstNonBlankText(reply[name]);
  return {
    zipCode: formatCep(read('cep') || digits),
    street: read('logradouro'),
    complement: read('complemento'),
    district: read('bairro'),
    city: read('localidade'),
    stateCode: read('uf').slice(0, 2).toUpperCase(),
    ibgeCode: onlyDigits(read('ibge')),
  };
}

type AddressFields = { readonly [Field in keyof PostalAddress]: string };

/**
 * Lays a found address into a form. What the service doesn't know stays, and so do a typed complement and whatever was
 * typed while the answer was awaited. Of the address that a mistyped code had filled in before, nothing stays.
 */
export function fillAddress<Form extends AddressFields>(
  form: Form,
  found: PostalAddress,
  { asked, earlier }: { asked: Form; earlier?: PostalAddress | undefined },
): Form {
  const own = (field: keyof PostalAddress) => (form[field] === earlier?.[field] ? '' : form[field]);
  const choose = (field: keyof PostalAddress) =>
    form[field] === asked[field] ? found[field] || own(field) : form[field];
  return {
    ...form,
    zipCode: choose('zipCode'),
    street: choose('street'),
    complement: own('complement') || found.complement,
    district: choose('district'),
    city: choose('city'),
    stateCode: choose('stateCode'),
    ibgeCode: choose('ibgeCode'),
  };
}
