/*
 * Puts text and picture questions to the models of this computer through the desktop bridge. Both
 * kinds go through one helper, which gives each question its own id so that a stop ends that
 * question and no other, and which throws when the answer reports no success. Pictures are made
 * readable before they are sent. A module-wide set remembers which missing models were already
 * reported, so the user reads about each once.
 */
import { withStop } from '@/common/async'
import { generateId, messageOf } from '@/common/basics'
import { desktop, type LocalQuestion } from '@/host/bridge'
import type { FetchBytes } from '@/making/lookup'
import { world } from '@/making/world'
import { readPicture } from '../../pictures'
import { TEXT_MODEL, VISION_MODEL } from '../models'
import type { KeyedPicture, VisionAnswer } from './types'

const told = new Set<string>()

function tellOnce(missing: string, model: string) {
  if (told.has(missing)) return
  told.add(missing)
  world.messages.info(`Das Bildmodell „${missing}“ ist nicht installiert: „${model}“ sieht die Bilder an.`)
}

/** One question to a model of this computer; stopped, the model stops too. */
async function ask(question: LocalQuestion, signal: AbortSignal | undefined, silent: string) {
  signal?.throwIfAborted()
  const { webSearch } = desktop()
  const questionId = generateId('question')
  const stop = () => webSearch.stopAsking(questionId)
  const answer = await withStop(signal, stop, () => webSearch.ask({ ...question, questionId }))
  // The stop may come while the answer is on its way; this second check keeps a stopped run from
  // going on with it.
  signal?.throwIfAborted()
  if (!answer.success) throw new Error(answer.error || silent)
  if (answer.insteadOf) tellOnce(answer.insteadOf, answer.model)
  return answer
}

export const askText = async (
  prompt: string,
  { numCtx, format, signal }: { numCtx?: number; format?: unknown; signal?: AbortSignal },
): Promise<string> =>
  (await ask({ model: TEXT_MODEL, prompt, numCtx, format }, signal, 'Gemma antwortet nicht')).answer

/** As models can read it; the address itself when that fails. */
const visionPicture = (fetchBytes: FetchBytes | null) => async (address: string) =>
  /^data:image\/(png|jpeg)/.test(address)
    ? address
    : readPicture(address, fetchBytes).catch((error) => {
        // A data address carries the whole picture as text, so only its beginning goes into the
        // log.
        const start = address.slice(0, 120)
        console.warn('[webClipSearch] Bild für die Bildprüfung nicht lesbar:', start, messageOf(error))
        return address
      })

export const askVision =
  (fetchBytes: FetchBytes | null) =>
  async (
    prompt: string,
    pictures: readonly KeyedPicture[],
    { format, plain = false, signal }: { format?: unknown; plain?: boolean; signal?: AbortSignal } = {},
  ): Promise<VisionAnswer> => {
    // Promise.all keeps the order, so the address at each position still belongs to the key at the
    // same position.
    const imageUrls = await Promise.all(pictures.map(({ url }) => visionPicture(fetchBytes)(url)))
    const keys = pictures.map(({ key }) => key)
    const question = { model: VISION_MODEL, prompt, imageUrls, format, watchLoops: true }
    const named = plain ? question : { ...question, imageKeys: keys }
    const { answer, included, took } = await ask(named, signal, 'Bildmodell antwortet nicht')
    // When the host doesn't say which pictures the model got, all of them count as included.
    return { answer, included: included ?? keys, took }
  }
