import { useAppField } from '@/app/app-state.tsx';
import { firstNonBlankText } from '@/lib/values.ts';

/** The clinic's logo, or the first letter of its name. */
export function CompanyMark() {
  const profile = useAppField('companyProfile');
  const name = firstNonBlankText(profile.tradeName, profile.legalName, 'Empresa');
  const logo = profile.logoA?.content;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a picture with a name, not a group of fields
    <div className="erp-company" role="group" aria-label="Identidade visual da empresa" title={name}>
      {logo ? (
        <img src={logo} alt={`${name} — identidade visual da empresa`} />
      ) : (
        <span role="img" aria-label={`${name} — sem identidade visual cadastrada`}>
          {name.charAt(0).toUpperCase()}
        </span>
      )}
    </div>
  );
}
