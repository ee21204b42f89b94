/*
 * Lists the recorded doses of a product for reading; nothing is picked or changed here. The
 * treated species is worked out first, and if there is exactly one, the doses that fit it move to
 * the top and those recorded under that very species get a badge. The others stay in the list
 * below them.
 */
import {
  ADMINISTRATION_ROUTE_LABELS,
  filterPosologiesBySpecies,
  formatDoseRange,
} from '@/catalog/model/posology.ts';
import type { Posology } from '@/catalog/model/product-record.ts';
import type { CatalogOption } from '@/encounters/workspace/model/catalog-options.ts';
import { joinPresent } from '@/lib/formats.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { Badge, Button, Fact, Facts, InlineEmptyState, Modal } from '@/ui/index.ts';

interface PosologyDialogProps {
  option: CatalogOption;
  /** Whom the visit treats. */
  animals: readonly Animal[];
  onClose: () => void;
}

/** What the literature says about a product's doses, those for the treated species first. */
export function PosologyDialog({ option, animals, onClose }: PosologyDialogProps) {
  const { product } = option;
  const species = findSpecies(animals);
  // An option without a product gives an empty list and so ends in the "Nenhuma dose" text.
  const posologies = orderPosologies(product?.posologies ?? [], species);
  // Undefined without a product and '' when blank; both fall back to the general description.
  const ingredient = product?.principioAtivo.trim();
  return (
    <Modal
      open
      title={`Doses — ${product?.name || option.name}`}
      description={ingredient ? `Princípio ativo: ${ingredient}` : 'Consulta de posologia cadastrada'}
      onClose={onClose}
      footer={
        <Button tone="ghost" onClick={onClose}>
          Fechar
        </Button>
      }
    >
      {posologies.length === 0 && (
        <InlineEmptyState>
          Nenhuma dose cadastrada para este produto. O cadastro fica em Catálogo → Produtos → Posologia.
        </InlineEmptyState>
      )}
      <ul className="item-doses">
        {posologies.map((posology) => (
          <li key={posology.id}>
            <b>{formatDoseRange(posology)}</b>{' '}
            {species !== '' && normalize(posology.species) === normalize(species) && (
              <Badge size="sm" tone="success">
                Espécie atual
              </Badge>
            )}
            <small>
              {joinPresent([posology.species.trim() || 'Todas as espécies', posology.indication])}
            </small>
            <small>
              {joinPresent([
                ADMINISTRATION_ROUTE_LABELS[posology.route] ?? posology.route,
                posology.frequency,
                posology.duration,
              ])}
            </small>
            <small>{posology.sourceLabel}</small>
          </li>
        ))}
      </ul>
      {product && product.concentracao.trim() !== '' && (
        <Facts>
          <Fact label="Concentração do produto">{product.concentracao}</Fact>
        </Facts>
      )}
    </Modal>
  );
}

/** Empty where several species are treated, or none is known. */
function findSpecies(animals: readonly Animal[]): string {
  // The set drops repeats after trimming, and only its first two entries matter. "Canino" and
  // "Canino " leave one species, which is returned; "Canino" and "Felino" leave a second one, so
  // the result is ''.
  const [species = '', another] = new Set(animals.map((animal) => animal.species.trim()).filter(Boolean));
  return another ? '' : species;
}

function orderPosologies(posologies: readonly Posology[], species: string): readonly Posology[] {
  if (species === '') return posologies;
  const fitting = filterPosologiesBySpecies(posologies, species);
  // Of a, b and c with only b fitting, this makes b, a, c. includes() compares by reference, so
  // the filter has to hand back the same objects; copies would be listed twice.
  return [...fitting, ...posologies.filter((posology) => !fitting.includes(posology))];
}

/**
 * For comparing only, the list shows the species as recorded. " Canino" and "canino" match; a dose
 * without a species becomes '' and never gets the badge, which requires a known species.
 */
function normalize(species: string): string {
  return species.trim().toLowerCase();
}
