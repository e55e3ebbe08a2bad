/*
 * Enlarges one picture, through Stability AI when a key is there and on a canvas otherwise. For
 * the service, the picture is first brought to an accepted size and then posted as a form. The
 * conservative kind answers with the picture itself, the creative kind with a job id that is
 * polled until the picture is ready. The local way draws the picture larger and sharpens it twice.
 * Both ways end in a MediaResult, so a caller need not know which one ran.
 */
import { clamp } from '@/common/basics'
import { hasKey, serializeFormData } from '@/making/world/proxy'
import { ServiceError } from '@/making/world/services'
import { drawPicture, isSeenAsItIs } from './fitPicture'
import { pollJob } from './pollJob'
import { inMemory, type MediaResult } from './service'
import { detailOf, pictureIn, stability } from './stability'

const MOST_PIXELS = 1_000_000
/** What the service makes of it. */
const MOST_MADE = 3840 * 2160
const POLL_MS = 3000
/**
 * At POLL_MS apart, 30 looks make a creative job wait about 90 seconds before it counts as timed
 * out.
 */
const LOOKS = 30

export const isAvailable = (): boolean => hasKey('stability')

/** The size of a picture that the service takes. */
export function oneMegapixel({ width, height }: { width: number; height: number }) {
  // The factor applies to both edges, hence the root; the cap at 1 keeps small pictures from
  // growing. 2000 x 1000 gives 0.7071, so 1414 x 707 = 999,698 pixels: rounding down keeps the
  // product within the limit.
  const scale = Math.min(1, Math.sqrt(MOST_PIXELS / (width * height)))
  return { width: Math.floor(width * scale), height: Math.floor(height * scale) }
}

async function fitToOneMegapixel(file: File): Promise<File> {
  const picture = await createImageBitmap(file).catch(() => {
    throw new ServiceError('Stability AI', 'Failed to load image for validation')
  })
  try {
    const pixels = picture.width * picture.height
    // A small picture that fails the second test is still redrawn, at its own size, because
    // oneMegapixel does not enlarge.
    if (pixels <= MOST_PIXELS && (await isSeenAsItIs(file))) return file
    if (pixels >= MOST_MADE)
      throw new Error('Das Bild hat schon mehr Pixel, als Stability AI daraus machen würde.')
    const size = oneMegapixel(picture)
    // The await matters: without it, finally could close the bitmap while drawPicture still needs
    // it.
    return await drawPicture(size, file.name || 'image.png', 'Failed to resize image', (context) =>
      context.drawImage(picture, 0, 0, size.width, size.height),
    )
  } finally {
    picture.close()
  }
}

/** Makes edges of an enlarged picture crisp. */
export function sharpenPass(data: Uint8ClampedArray, width: number, height: number, amount: number): void {
  // The sums need the neighbours' old values, and data is overwritten as the loop goes, so they
  // are read from a copy. The outermost pixels lack a neighbour and stay as they are, and so does
  // alpha, the fourth byte.
  const before = data.slice()
  const row = width * 4
  for (let y = 1; y < height - 1; y++)
    for (let x = 1; x < width - 1; x++)
      for (let at = y * row + x * 4, end = at + 3; at < end; at++) {
        const around = before[at - row]! + before[at + row]! + before[at - 4]! + before[at + 4]!
        // The weights add up to 1, so flat areas keep their value. With amount 0.8, a 100 among
        // four 90s becomes 4.2 * 100 - 0.8 * 360 = 132; the clamped array holds results within 0
        // to 255.
        data[at] = (1 + 4 * amount) * before[at]! - amount * around
      }
}

/** Enlarges a picture without any service. */
export async function localUpscale(file: Blob, scale = 2): Promise<MediaResult> {
  const picture = await createImageBitmap(file).catch(() => {
    throw new Error('Bild konnte nicht geladen werden')
  })
  const [width, height] = [Math.round(picture.width * scale), Math.round(picture.height * scale)]
  const drawn = await drawPicture({ width, height }, 'upscaled.png', 'Canvas upscale failed', (context) => {
    context.imageSmoothingQuality = 'high'
    context.drawImage(picture, 0, 0, width, height)
    const pixels = context.getImageData(0, 0, width, height)
    for (const amount of [0.8, 0.4]) sharpenPass(pixels.data, width, height, amount)
    context.putImageData(pixels, 0, 0)
  })
  picture.close()
  return inMemory(drawn)
}

interface UpscaleOptions {
  /** Of the local way. */
  scale?: number
  format?: string
  creative?: boolean
  prompt?: string
  creativity?: number
  signal?: AbortSignal
}

const pollCreativeUpscale = (id: string, signal?: AbortSignal): Promise<MediaResult> =>
  pollJob({
    everyMs: POLL_MS,
    looks: LOOKS,
    async look() {
      signal?.throwIfAborted()
      const path = `/stable-image/upscale/creative/result/${encodeURIComponent(id)}`
      const answer = await stability.request(path, {
        headers: { Accept: 'image/*' },
        responseType: 'arraybuffer',
      })
      // 202 means that the job is still running; undefined makes pollJob look again, while any
      // status but 200 ends the wait with an error.
      if (answer.status === 202) return undefined
      if (answer.status === 200) return pictureIn(answer)
      throw stability.fail(`Upscale polling error (${answer.status}): ${detailOf(answer.body)}`, answer)
    },
    timedOut: () => stability.fail('Upscale timed out'),
  })

/** Draws a picture anew with more pixels; without a key, on this computer. */
export async function upscaleImage(file: File, options: UpscaleOptions = {}): Promise<MediaResult> {
  const { scale = 2, format = 'png', creative = false, creativity, signal } = options
  if (!isAvailable()) return localUpscale(file, scale)
  const form = new FormData()
  form.append('image', await fitToOneMegapixel(file))
  form.append('output_format', format)
  form.append('prompt', options.prompt || 'high quality, detailed, sharp')
  // Zero counts as not given, so the field is left out; 0.9 is sent as 0.35.
  if (creativity) form.append('creativity', String(clamp(creativity, 0, 0.35)))
  const answer = await stability.request<{ id: string }>(
    `/stable-image/upscale/${creative ? 'creative' : 'conservative'}`,
    {
      method: 'POST',
      headers: { Accept: creative ? 'application/json' : 'image/*' },
      formDataFields: await serializeFormData(form),
      ...(!creative && { responseType: 'arraybuffer' }),
    },
  )
  if (answer.status !== 200)
    throw stability.fail(`Upscale error (${answer.status}): ${detailOf(answer.body)}`, answer)
  return creative ? pollCreativeUpscale(stability.idIn(answer.body.id), signal) : pictureIn(answer)
}
