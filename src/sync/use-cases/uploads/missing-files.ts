import type { ProductAsset } from '@/catalog/model/types.ts';
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import {
  ATTACHMENT_ELSEWHERE_MESSAGE,
  attachmentHasNoSource,
  attachmentNeedsUpload,
} from '@/sync/model/attachment-upload.ts';
import { COMPANY_LOGO_SLOTS, isCompanyLogoPendingUpload } from '@/sync/model/company-logos.ts';
import type { AttachmentIssue, ProductImageIssue } from '@/sync/model/monitor.ts';
import { isProductAssetPendingUpload, isProductImageMissingOnServer } from '@/sync/model/product-image.ts';
import type { MissingFilesReader } from '../sync-monitor.ts';
import type { CompanyProfileStore } from './company-logos.ts';
import { type FileContents, findContent } from './file-contents.ts';
import type { OpenFiles } from './open-files.ts';

const SHOWN_ATTACHMENTS = 12;
const productNames = new Intl.Collator('pt-BR');

/** What the user can be told about files that the server lacks. */
export class MissingFiles implements MissingFilesReader {
}
