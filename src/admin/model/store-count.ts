export interface StoreCount {
  name: string;
  /** The table as people know it: "Atendimentos". */
  label: string;
  count: number;
}
