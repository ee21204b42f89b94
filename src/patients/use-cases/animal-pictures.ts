import { isNonBlankText } from '@/lib/values.ts';
import type { AnimalPhoto } from '../model/animal-photo.ts';
import { type PhotoLoadStatus, photoInlineUrl } from '../model/animal-photo-status.ts';

const RETRY_DELAYS_MS = [1000, 2000];

/** The part of the blob store that photos need. */
interface PictureFiles {
  photoBlobKey(entityType: string, id: string): string;
  getBlob(key: string): Promise<Blob | null>;
  putBlob(key: string, blob: Blob): Promise<void>;
  deleteBlob(key: string): Promise<void>;
}

export interface AnimalPicturesDependencies {
  files: PictureFiles;
  /** Gives null without a usable answer. */
  fetchBlobWithDeviceHeaders: (address: string) => Promise<Blob | null>;
  wait: (delayMs: number) => Promise<void>;
}

export interface PictureSource {
  url: string | null;
  status: PhotoLoadStatus;
}

interface Picture {
  /** The photo's `updatedAt`: with another one, a new picture may lie under the same key or address. */
  version: string;
  loading: Promise<string | null>;
  url: string | null;
}

/** Finds the pictures of animals, on this device or on the clinic's server. All avatars of a photo share one. */
export class AnimalPictures {
  private readonly deps: AnimalPicturesDependencies;
  private readonly pictures = new Map<string, Picture>();

  constructor(deps: AnimalPicturesDependencies) {
    this.deps = deps;
  }

  /** The address when it is known already, so that a list that is scrolled doesn't flicker. */
  peek(photo: AnimalPhoto): string | null {
    const sources = [`local:${photo.localBlobKey}`, `remote:${photo.publicUrl}`];
    const loaded = sources
      .map((source) => this.pictures.get(source))
      .find((picture) => picture?.version === photo.updatedAt && picture.url);
    return photoInlineUrl(photo) ?? loaded?.url ?? null;
  }

  async find(photo: AnimalPhoto): Promise<PictureSource> {
    const inline = photoInlineUrl(photo);
    if (inline) return { url: inline, status: 'ready' };
    const local = await this.findLocal(photo);
    if (local.url || !isNonBlankText(photo.publicUrl)) return local;
    return { ...local, url: await this.findRemote(photo, photo.publicUrl) };
  }

  /**
   * Stores a new picture for the animal. Gives its key, and a way back for when the animal itself can't be
   * saved.
   */
  async replace(animalId: string, picture: Blob): Promise<{ key: string; undo: () => Promise<void> }> {
    const { files } = this.deps;
    const key = files.photoBlobKey('animals', animalId);
    const former = await files.getBlob(key);
    const put = async (content: Blob | null) => {
      await (content ? files.putBlob(key, content) : files.deleteBlob(key));
      this.pictures.delete(`local:${key}`);
    };
    await put(picture);
    return { key, undo: () => put(former) };
  }

  private async findLocal(photo: AnimalPhoto): Promise<PictureSource> {
    const key = photo.localBlobKey;
    if (!isNonBlankText(key)) return { url: null, status: 'idle' };
    try {
      const url = await this.load(`local:${key}`, photo, () => this.deps.files.getBlob(key));
      return { url, status: url ? 'ready' : 'missing' };
    } catch {
      return { url: null, status: 'error' };
    }
  }

  private findRemote(photo: AnimalPhoto, address: string): Promise<string | null> {
    const { fetchBlobWithDeviceHeaders, wait } = this.deps;
    return this.load(`remote:${address}`, photo, async () => {
      for (const delay of RETRY_DELAYS_MS) {
        const picture = await fetchBlobWithDeviceHeaders(address);
        if (picture) return picture;
        await wait(delay);
      }
      return fetchBlobWithDeviceHeaders(address);
    });
  }

  private load(
    source: string,
    { updatedAt: version }: AnimalPhoto,
    read: () => Promise<Blob | null>,
  ): Promise<string | null> {
    const known = this.pictures.get(source);
    if (known?.version === version) return known.loading;
    const loading = read().then((content) => (content?.size ? URL.createObjectURL(content) : null));
    const picture: Picture = { version, loading, url: null };
    this.pictures.set(source, picture);
    const settle = (url: string | null) => {
      picture.url = url;
      // What wasn't found may arrive with the next sync.
      if (url === null && this.pictures.get(source) === picture) this.pictures.delete(source);
    };
    loading.then(settle, () => settle(null));
    return loading;
  }
}
