/*
 * Offers the choice of theme and of table density as two segmented controls. Each joins a
 * preference hook, which supplies the current value and its setter, to a fixed list of options
 * built once when the module loads.
 */
import { Monitor, Moon, Sun } from 'lucide-react';
import { Segments } from '@/ui/index.ts';
import { useTableDensity } from '../preferences/density.ts';
import { useThemePreference } from '../preferences/theme.ts';

const THEME_OPTIONS = [
  option('system', 'Sistema', 'Seguir o tema do sistema', <Monitor className="icon" />),
  option('light', 'Claro', 'Tema claro', <Sun className="icon" />),
  option('dark', 'Escuro', 'Tema escuro', <Moon className="icon" />),
];

const DENSITY_OPTIONS = [
  option('comfortable', 'Confortável', 'Linhas com mais espaço', <Lines at={[6, 12, 18]} />),
  option('compact', 'Compacto', 'Mais linhas na tela', <Lines at={[4, 8, 12, 16, 20]} />),
];

export function ThemeToggle() {
  const { preference, setPreference } = useThemePreference();
  return (
    <Segments label="Tema da interface" options={THEME_OPTIONS} value={preference} onChange={setPreference} />
  );
}

export function DensityToggle() {
  const { density, setDensity } = useTableDensity();
  return (
    <Segments label="Densidade das tabelas" options={DENSITY_OPTIONS} value={density} onChange={setDensity} />
  );
}

/**
 * The const type parameter keeps the value as the literal 'light' rather than string, so that a
 * list of options carries the exact values it offers.
 */
function option<const Value extends string>(
  value: Value,
  word: string,
  tooltip: string,
  icon: React.ReactNode,
) {
  // The visible label is only an icon, so the name spells the choice out: "Claro — Tema claro".
  return { value, label: icon, name: `${word} — ${tooltip}`, tooltip };
}

/**
 * Draws one stroke for each height, from x 4 to x 20 in a box of 24: [6, 12, 18] becomes "M4
 * 6h16M4 12h16M4 18h16".
 */
function Lines({ at }: { at: readonly number[] }) {
  return (
    <svg className="icon" viewBox="0 0 24 24" stroke="currentColor" strokeLinecap="round" aria-hidden="true">
      <path d={at.map((y) => `M4 ${y}h16`).join('')} />
    </svg>
  );
}
