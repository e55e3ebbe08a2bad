/*
 * Sends prompts and pictures to Stability AI and turns each answer into a blob with an object
 * address. Operations on a picture fit it first, then gather named form fields; all requests take
 * one path, which drops blank fields, posts a multipart form, checks the status and looks for the
 * mark of a filtered picture. Outpainting and masks depend on what the fitting reports, because
 * their pixels must agree with the picture that is really sent.
 */
import { jsonOrNull } from '@/common/basics'
import { nearestRatio } from '@/common/project'
import type { ApiAnswer } from '@/host/bridge'
import { serializeFormData } from '@/making/world/proxy'
import { bytesToText } from '@/making/world/services'
import { drawPicture, fitPicture } from './fitPicture'
import { blobOf, cloudService, inMemory, type MediaResult } from './service'

export const stability = cloudService({
  service: 'stability',
  label: 'Stability AI',
  base: 'https://api.stability.ai/v2beta',
})

export function detailOf(body: unknown): string {
  if (typeof body === 'string') return body
  const text = bytesToText(body)
  if (text === null) return ''
  const { errors, message, name } =
    jsonOrNull<{ errors?: string | string[]; message?: string; name?: string }>(text) ?? {}
  // One text or a list will do: the errors "a" and "b" give "a, b". Where there are none, message,
  // then name, then the raw text serves, the last also for a body that is no JSON.
  return [errors ?? []].flat().join(', ') || message || name || text
}

/** What its filter finds in a picture, it blurs, and answers as if all were well. */
export function pictureIn(answer: ApiAnswer): MediaResult {
  if (answer.headers['finish-reason'] === 'CONTENT_FILTERED')
    throw stability.failedJob('The picture was blurred by content moderation')
  return inMemory(blobOf(answer, 'image/png'))
}

type Fields = Record<string, string | File | null | undefined | false>

/** What is missing, empty or false is not sent. */
async function send(path: string, label: string, fields: Fields) {
  const form = new FormData()
  // The text "0" would pass this test and be sent, so a number that may be left out goes through
  // amount first.
  for (const [name, value] of Object.entries(fields)) if (value) form.append(name, value)
  // Bytes are asked for, so the shared client does not insist on a JSON object; a refusal comes as
  // bytes too and needs detailOf.
  const answer = await stability.request(path, {
    method: 'POST',
    headers: { Accept: 'image/*' },
    responseType: 'arraybuffer',
    formDataFields: await serializeFormData(form),
  })
  if (answer.status !== 200)
    throw stability.fail(`${label} (${answer.status}): ${detailOf(answer.body)}`, answer)
  return { ...pictureIn(answer), headers: answer.headers }
}

async function edited(path: string, label: string, fields: Fields): Promise<MediaResult> {
  const { url, blob } = await send(`/stable-image/${path}`, `Stability ${label} error`, fields)
  return { url, blob }
}

/** A number as the form takes it; 0 is left out. */
const amount = (value?: number) => (value ? String(value) : undefined)

const RATIOS = ['1:1', '5:4', '4:5', '3:2', '2:3', '16:9', '9:16', '21:9', '9:21']

interface DrawOptions {
  aspectRatio?: string
  negativePrompt?: string
  seed?: number
}

export async function generateImage(
  prompt: string,
  { aspectRatio, negativePrompt, seed }: DrawOptions = {},
): Promise<MediaResult & { seed: string | null }> {
  const { headers, ...result } = await send('/stable-image/generate/sd3', 'Stability AI error', {
    prompt,
    negative_prompt: negativePrompt,
    aspect_ratio: nearestRatio(RATIOS, aspectRatio || '1:1'),
    output_format: 'png',
    seed: amount(seed),
  })
  // The seed as the service names it, a text, or null without that header. A wished seed of 0 was
  // not sent.
  return { ...result, seed: headers['x-seed'] ?? null }
}

export async function imageToImage(
  picture: File,
  prompt: string,
  { strength, negativePrompt }: { strength?: number; negativePrompt?: string } = {},
): Promise<MediaResult> {
  const { image } = await fitPicture(picture)
  // A strength of 0 counts as missing and goes out as 0.7.
  return edited('generate/sd3', 'AI img2img', {
    mode: 'image-to-image',
    image,
    prompt,
    output_format: 'png',
    strength: String(strength || 0.7),
    negative_prompt: negativePrompt,
  })
}

/** Without a mask everything may change. */
async function masked(picture: File, given?: File | null) {
  const { image, mask, size } = await fitPicture(picture, given)
  if (mask) return { image, mask }
  // White over the whole area marks everything. The size is the one fitPicture reports, as mask
  // and picture belong together pixel by pixel.
  const white = await drawPicture(size, 'mask.png', 'Failed to build default Stability mask', (context) => {
    context.fillStyle = '#fff'
    context.fillRect(0, 0, size.width, size.height)
  })
  return { image, mask: white }
}

export async function inpaint(
  picture: File,
  mask: File | null,
  prompt: string,
  { negativePrompt }: { negativePrompt?: string } = {},
): Promise<MediaResult> {
  const files = await masked(picture, mask)
  const fields = { ...files, prompt, output_format: 'png', negative_prompt: negativePrompt }
  return edited('edit/inpaint', 'inpaint', fields)
}

/** Pixels that the service adds at one side. */
const MOST_ADDED = 2000

interface OutpaintOptions {
  /** Pixels of the picture to add at each side. */
  left?: number
  right?: number
  up?: number
  down?: number
  prompt?: string
  creativity?: number
}

export async function outpaint(picture: File, options: OutpaintOptions = {}): Promise<MediaResult> {
  const { left = 0, right = 0, up = 0, down = 0 } = options
  // The scale asked of fitPicture when a side wants more than the limit: 4000 gives 2000 / 4000 =
  // 0.5. Having the limit inside the max keeps the result at 1 for smaller wishes and rules out a
  // division by 0.
  const most = MOST_ADDED / Math.max(left, right, up, down, MOST_ADDED)
  const { image, scale } = await fitPicture(picture, null, most)
  // Wishes are in pixels of the original, so they are scaled along with it: at 0.5, 4000 becomes
  // 2000 and 1000 becomes 500. A side that rounds to 0 is not sent.
  const side = (pixels: number) => amount(Math.min(MOST_ADDED, Math.round(pixels * scale)))
  return edited('edit/outpaint', 'outpaint', {
    image,
    output_format: 'png',
    left: side(left),
    right: side(right),
    up: side(up),
    down: side(down),
    prompt: options.prompt,
    creativity: amount(options.creativity),
  })
}

export const erase = async (picture: File, mask?: File | null): Promise<MediaResult> =>
  edited('edit/erase', 'erase', { ...(await masked(picture, mask)), output_format: 'png' })

export async function searchAndReplace(
  picture: File,
  searchPrompt: string,
  prompt: string,
): Promise<MediaResult> {
  const { image } = await fitPicture(picture)
  const fields = { image, search_prompt: searchPrompt, prompt, output_format: 'png' }
  return edited('edit/search-and-replace', 'search-replace', fields)
}

export async function removeBackground(picture: File): Promise<MediaResult> {
  const { image } = await fitPicture(picture)
  return edited('edit/remove-background', 'remove-bg', { image, output_format: 'png' })
}

export async function sketchToImage(
  picture: File,
  prompt: string,
  { controlStrength }: { controlStrength?: number } = {},
): Promise<MediaResult> {
  const { image } = await fitPicture(picture)
  // A strength of 0 is left out like a missing one, which leaves the choice to the service.
  const fields = { image, prompt, output_format: 'png', control_strength: amount(controlStrength) }
  return edited('control/sketch', 'sketch', fields)
}

/**
 * Can be taken off the client because it reads its service from the closure and not from "this".
 */
export const { isAvailable } = stability
