/**
 * Holds the word lists and towns that generated records are filled from, such as the suppliers in
 * `purchases.ts`. Each list is written as one block of text, which `namesIn` cuts at the commas
 * while the module loads; the calls may stand above it because a function declaration is hoisted.
 * A seeded pick chooses by position and list length, so adding, removing or reordering an entry
 * changes what a given seed produces.
 */
export const FIRST_NAMES = namesIn(`
  Ana Paula, Antônio, Beatriz, Bruno, Camila, Carlos Eduardo, Cecília, César, Cláudia, Daniel, Débora,
  Eduardo, Elisa, Fábio, Fernanda, Francisco, Gabriela, Gustavo, Helena, Henrique, Ícaro, Isabela,
  João Pedro, José Roberto, Juliana, Lívia, Luís Fernando, Marcelo, Márcia, Maria Clara, Maria José,
  Mário, Natália, Otávio, Patrícia, Paulo Sérgio, Rafael, Regina, Ricardo, Rosângela, Sebastião,
  Sílvia, Tatiane, Thiago, Valdir, Vera Lúcia, Vinícius
`);

export const SURNAMES = namesIn(`
  Almeida, Alves, Andrade, Araújo, Barbosa, Barros, Batista, Bittencourt, Camargo, Cardoso, Carvalho,
  Correia, Costa, da Silva, de Souza, Dias, dos Santos, Duarte, Fagundes, Ferraz, Ferreira, Figueiredo,
  Fonseca, Gomes, Gonçalves, Guimarães, Leite, Lima, Lopes, Machado, Magalhães, Martins, Medeiros,
  Mendonça, Moreira, Nogueira, Oliveira, Pacheco, Pereira, Prado, Queiroz, Ramos, Ribeiro, Rocha,
  Rodrigues, Sampaio, Teixeira, Vasconcelos, Vieira
`);

export const FARM_KINDS = namesIn(`
  Haras, Fazenda, Centro Hípico, Rancho, Estância, Sítio
`);

/**
 * Suppliers put one of these after a word such as "Comercial", so entries that open with a small
 * "da" or "do" read on as one name: "Comercial da Figueira".
 */
export const FARM_NAMES = namesIn(`
  Água Limpa, Boa Esperança, Boa Vista, Campo Alegre, da Figueira, das Palmeiras, do Ipê, Dois Irmãos,
  Estrela do Sul, Monte Verde, Morro Alto, Nossa Senhora Aparecida, Ouro Fino, Pedra Branca, Primavera,
  Recanto Feliz, Rio Claro, Santa Cecília, Santa Rita, Santo Antônio, São Bento, São Jorge, Serra Azul,
  Três Marias, Vale do Sol, Vista Serena
`);

export const HORSE_NAMES = namesIn(`
  Acauã, Alvorada, Andorinha, Apolo, Aroeira, Atrevida, Baião, Bandoleiro, Boneca, Brisa, Cacique,
  Caipora, Campeão, Canário, Capitu, Centauro, Cigana, Corisco, Dengosa, Diamante, Esmeralda, Estrela,
  Faísca, Fidalgo, Flor de Lis, Furacão, Garoa, Guerreiro, Imperador, Jandaia, Juriti, Lampião, Lenda,
  Lua Nova, Macunaíma, Majestade, Maravilha, Mimosa, Minuano, Navalha, Netuno, Paçoca, Pampeiro,
  Pérola, Pingo de Ouro, Princesa, Quimera, Relâmpago, Saci, Safira, Serenata, Sultão, Tempestade,
  Tornado, Trovão, Valente, Vendaval, Xodó, Zeus
`);

export const DOG_NAMES = namesIn(`
  Amora, Bidu, Bolinha, Caramelo, Duque, Farofa, Lupi, Mel, Nina, Thor
`);
export const DOG_BREEDS = namesIn(`
  Sem raça definida, Border Collie, Boiadeiro Australiano, Pastor Alemão
`);
export const DOG_COATS = namesIn(`
  Caramelo, Preta, Tricolor, Branca
`);

/**
 * The values of a row belong together, so a caller picks a whole row. `createSuppliers` adds five
 * digits to `zip` to reach eight, and "30" with six digits to `areaCode` to reach ten: "130" may
 * become "13012345".
 */
export const TOWNS = [
  { city: 'Campinas', stateCode: 'SP', ibgeCode: '3509502', zip: '130', areaCode: '19' },
  { city: 'Indaiatuba', stateCode: 'SP', ibgeCode: '3520509', zip: '133', areaCode: '19' },
  { city: 'Itu', stateCode: 'SP', ibgeCode: '3523909', zip: '133', areaCode: '11' },
  { city: 'Jaguariúna', stateCode: 'SP', ibgeCode: '3524709', zip: '139', areaCode: '19' },
  { city: 'Porto Feliz', stateCode: 'SP', ibgeCode: '3540606', zip: '185', areaCode: '15' },
  { city: 'São João da Boa Vista', stateCode: 'SP', ibgeCode: '3549102', zip: '138', areaCode: '19' },
  { city: 'Sorocaba', stateCode: 'SP', ibgeCode: '3552205', zip: '180', areaCode: '15' },
  { city: 'Poços de Caldas', stateCode: 'MG', ibgeCode: '3151800', zip: '377', areaCode: '35' },
] as const;

export const STREETS = namesIn(`
  Rua das Acácias, Rua Quinze de Novembro, Avenida Brasil, Rua Sete de Setembro, Rua Dom Pedro II,
  Rodovia dos Tropeiros, Estrada Municipal do Bairro Alto, Rua São José, Avenida das Nações,
  Rua da Matriz
`);

export const DISTRICTS = namesIn(`
  Centro, Jardim Paulista, Bairro Alto, Vila Nova, Zona Rural, Santa Luzia
`);

/**
 * Commas alone part the names: inner spaces stay, as in "João Pedro", while trimming takes off the
 * line breaks and indentation around them. A comma after the last name would add an empty one.
 */
function namesIn(list: string): string[] {
  return list.split(',').map((name) => name.trim());
}
