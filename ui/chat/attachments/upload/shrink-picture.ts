// A photo is made small enough for a brain to be shown it, before it leaves the page.

const LONGEST_SIDE = 1600;
const SMALL_BYTES = 280_000;
const STEPS = [1, 0.8, 0.62];
const QUALITIES = [0.82, 0.7];

/** A smaller JPEG, or the file itself: when it is no photo, small already, or can't be made smaller. */
export async function shrinkPicture(file: File): Promise<File> {
  if (!/^image\/(?:jpeg|png|webp)$/.test(file.type)) return file;
  let bitmap: ImageBitmap | undefined;
  try {
    bitmap = await createImageBitmap(file);
    const scale = Math.min(1, LONGEST_SIDE / Math.max(bitmap.width, bitmap.height));
    if (scale === 1 && file.size <= SMALL_BYTES) return file;
    const smallest = await smallestOf(file, bitmap, scale);
    const name = `${file.name.replace(/(?<=.)\.[^.]*$/, '') || 'picture'}.jpg`;
    return smallest === file
      ? file
      : new File([smallest], name, { type: 'image/jpeg', lastModified: file.lastModified });
  } catch {
    return file;
  } finally {
    bitmap?.close();
  }
}

async function smallestOf(file: File, bitmap: ImageBitmap, scale: number): Promise<Blob> {
  let smallest: Blob = file;
  for (const step of STEPS) {
    const side = (length: number) => Math.max(1, Math.round(length * scale * step));
    const canvas = new OffscreenCanvas(side(bitmap.width), side(bitmap.height));
    const pen = canvas.getContext('2d');
    if (!pen) return file;
    pen.fillStyle = '#fff';
    pen.fillRect(0, 0, canvas.width, canvas.height);
    pen.imageSmoothingQuality = 'high';
    pen.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
    for (const quality of QUALITIES) {
      const encoded = await canvas.convertToBlob({ type: 'image/jpeg', quality });
      if (encoded.size < smallest.size) smallest = encoded;
      if (encoded.size <= SMALL_BYTES) return smallest;
    }
  }
  return smallest;
}
