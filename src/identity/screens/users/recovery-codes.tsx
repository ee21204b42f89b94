/*
 * Lists the recovery codes it is given and calls onKept when the person confirms having stored
 * them. It holds no state: the codes stay visible until the owner stops rendering them.
 */
import { Button } from '@/ui/index.ts';

interface RecoveryCodesProps {
  /**
   * Must be distinct, since each code is also its list key.
   */
  codes: readonly string[];
  onKept: () => void;
}

export function RecoveryCodes({ codes, onKept }: RecoveryCodesProps) {
  return (
    <div className="erp-recovery-codes tone-warning" role="status">
      <strong>Guarde estes códigos de recuperação agora.</strong>
      <p>
        Cada um serve <b>uma única vez</b> e é o seu caminho de volta se perder o celular. Eles não serão
        mostrados de novo — o sistema só guarda a versão embaralhada.
      </p>
      <ul>
        {codes.map((code) => (
          <li key={code}>{code}</li>
        ))}
      </ul>
      <Button onClick={() => onKept()}>Já guardei</Button>
    </div>
  );
}
