import { OptionSelect, type OptionSelectProps } from '@/app/fields/option-select.tsx';
import { BRAZILIAN_STATE_CODES } from '@/lib/brazilian-states.ts';

const STATES = BRAZILIAN_STATE_CODES.map((code) => ({ value: code, label: code }));

/** Of the council where a veterinarian is registered: typed, "Minas" or "Paraná" would be read as another state's. */
export function CrmvStateSelect(props: Omit<OptionSelectProps, 'options'>) {
  return <OptionSelect placeholder="Selecione" {...props} className="c4" options={STATES} />;
}
