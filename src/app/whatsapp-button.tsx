import { openExternalUrl } from '@/platform/external-links.ts';
import { Button, IconButton, WhatsAppIcon } from '@/ui/index.ts';

interface WhatsAppButtonProps {
  /** From `buildWhatsAppLink`; without one there is nobody to write to, and no button. */
  link: string | null;
  /** "Enviar WhatsApp para Ana" */
  label: string;
  isIcon?: boolean | undefined;
}

export function WhatsAppButton({ link, label, isIcon = false }: WhatsAppButtonProps) {
  if (!link) return null;
  const open = () => openExternalUrl(link);
  if (isIcon) return <IconButton icon={<WhatsAppIcon className="icon--20" />} label={label} onClick={open} />;
  return (
    <Button size="sm" icon={<WhatsAppIcon />} aria-label={label} onClick={open}>
      WhatsApp
    </Button>
  );
}
