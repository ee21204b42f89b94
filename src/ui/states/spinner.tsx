/**
 * A purely visual square of `size` pixels; the text about waiting must come from elsewhere.
 */
export function Spinner({ size = 16 }: { size?: number | undefined }) {
  return <span className="erp-spinner" aria-hidden="true" style={{ width: size, height: size }} />;
}
