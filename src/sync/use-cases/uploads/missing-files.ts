import { COMPANY_LOGO_SLOTS, isCompanyLogoPendingUpload } from '@/admin/model/company-logos.ts';
import { isProductAssetPendingUpload, isProductImageMissingOnServer } from '@/catalog/model/product-image.ts';
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import {
  ATTACHMENT_ELSEWHERE_MESSAGE,
  attachmentHasNoSource,
  attachmentNeedsUpload,
} from '@/encounters/domain/model/attachment-upload.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { compareAlphaNumeric, compareCodeUnits } from '@/lib/sorting.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import type { AttachmentIssue, ProductImageIssue } from '@/sync/model/monitor.ts';
import type { MissingFilesReader } from '../cycle/sync-monitor.ts';
import type { CompanyProfileStore } from './company-logos.ts';
import { type FileContents, findContent, findFileOf } from './file-contents.ts';
import type { OpenFiles } from './open-files.ts';

const SHOWN_ATTACHMENTS = 12;

/** What the user must know about files that the server lacks. */
export class MissingFiles implements MissingFilesReader {
  private readonly openFiles: OpenFiles;
  private readonly files: FileContents;
  private readonly company: Pick<CompanyProfileStore, 'reloadCompanyProfile'>;

  constructor(
    openFiles: OpenFiles,
    files: FileContents,
    company: Pick<CompanyProfileStore, 'reloadCompanyProfile'>,
  ) {
    this.openFiles = openFiles;
    this.files = files;
    this.company = company;
  }

  /** Files that a sync would still send from this device: wiped now, they are lost for everybody. */
  async countUnsentFiles(): Promise<number> {
    const profile = await this.company.reloadCompanyProfile();
    const logos = COMPANY_LOGO_SLOTS.filter((slot) => isCompanyLogoPendingUpload(profile[slot]));
    return logos.length + (await this.listWaitingFiles()).filter(Boolean).length;
  }

  async listFailedEncounterAttachments(): Promise<AttachmentIssue[]> {
    const encounters = await this.openFiles.listEncounters();
    return encounters
      .flatMap((encounter) => encounter.attachments.flatMap((file) => describeFailure(encounter, file) ?? []))
      .sort((a, b) => compareCodeUnits(b.updatedAt, a.updatedAt))
      .slice(0, SHOWN_ATTACHMENTS);
  }

  /** First those that only somebody else, or a new photo, can bring to the server. */
  async listProductImagesPendingUpload(): Promise<ProductImageIssue[]> {
    const products = await this.openFiles.listProducts();
    const missing = products.flatMap((product) =>
      product.assets.filter(isProductImageMissingOnServer).map((asset) => ({ product, asset })),
    );
    const issues = await Promise.all(
      missing.map(async ({ product, asset }): Promise<ProductImageIssue> => {
        const podeSubirDaqui = await this.isHere(asset.localBlobId).catch(() => false);
        return {
          productId: product.id,
          productName: product.name || 'Produto sem nome',
          assetId: asset.id,
          fileName: firstNonBlankText(asset.fileNameOriginal, asset.fileNameStored, 'Imagem sem nome'),
          podeSubirDaqui,
          reason: podeSubirDaqui
            ? 'Sobe na próxima sincronização deste aparelho.'
            : 'O arquivo não está neste aparelho. Sincronize no aparelho onde a foto foi tirada, ou fotografe de novo.',
        };
      }),
    );
    return issues.sort(
      (a, b) =>
        Number(a.podeSubirDaqui) - Number(b.podeSubirDaqui) ||
        compareAlphaNumeric(a.productName, b.productName),
    );
  }

  /** Leaves out the images that never named a file of any device. */
  async countProductPhotosPendingUpload(): Promise<{ semCopia: number; podemSubirDaqui: number }> {
    const products = await this.openFiles.listProducts();
    const pending = products.flatMap(({ assets }) => assets.filter(isProductAssetPendingUpload));
    const areHere = await Promise.all(
      pending.map(({ localBlobId }) => this.isHere(localBlobId).catch(() => false)),
    );
    return { semCopia: pending.length, podemSubirDaqui: areHere.filter(Boolean).length };
  }

  /** What is here of the files that the server lacks: the file, or its content in an older record. */
  private async listWaitingFiles(): Promise<(Blob | string | null)[]> {
    const { openFiles, files } = this;
    const [animals, products, encounters] = await Promise.all([
      openFiles.listAnimals(),
      openFiles.listProducts(),
      openFiles.listEncounters(),
    ]);
    return Promise.all([
      ...animals.map(
        ({ id, photo }) =>
          photo && (photo.content || findFileOf(files, photo, files.photoBlobKey('animals', id))),
      ),
      ...products.flatMap(({ assets }) =>
        assets.filter(isProductAssetPendingUpload).map(({ localBlobId }) => findContent(files, localBlobId)),
      ),
      ...encounters.flatMap(({ id, attachments }) =>
        attachments
          .filter(attachmentNeedsUpload)
          .map(
            (file) => file.content || findFileOf(files, file, files.encounterAttachmentBlobKey(id, file.id)),
          ),
      ),
    ]);
  }

  private async isHere(key: string | undefined): Promise<boolean> {
    return (await findContent(this.files, key)) !== null;
  }
}

function describeFailure(encounter: Encounter, attachment: EncounterAttachment): AttachmentIssue | null {
  const { id, fileName, uploadStatus, uploadedAt, uploadError = '' } = attachment;
  if (uploadStatus !== 'failed' && uploadStatus !== 'failed_permanent') return null;
  const needsReattach = uploadStatus === 'failed_permanent' && attachmentHasNoSource(attachment);
  const ownReason =
    uploadStatus === 'failed'
      ? 'Falha de upload pendente para revisão.'
      : 'Falha permanente do anexo. Reanexe um novo arquivo.';
  return {
    encounterId: encounter.id,
    encounterNumber: encounter.encounterNumber || 'Atendimento sem número',
    attachmentId: id,
    fileName: firstNonBlankText(fileName, 'Arquivo sem nome'),
    uploadStatus,
    reason: needsReattach ? ATTACHMENT_ELSEWHERE_MESSAGE : ownReason,
    uploadError,
    needsReattach,
    updatedAt: uploadedAt || encounter.updatedAt || new Date(0).toISOString(),
  };
}
