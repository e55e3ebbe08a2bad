import { StringDecoder } from 'node:string_decoder'
import { type HttpAnswer, type HttpRequest, send } from './request'

const MEBIBYTE = 1024 ** 2
/** Of a film that comes with the answer. */
const MOST_BYTES = 512 * MEBIBYTE
/** Some texts hold a whole picture. */
const MOST_TEXT = 64 * MEBIBYTE

/** A server may quote the key that it refuses, or an address with it: it must reach neither a log nor a page. */
export const withoutKey = (text: string, key: string | null): string =>
  key && key.length > 3 ? text.replaceAll(key, '[key]').replaceAll(encodeURIComponent(key), '[key]') : text

/** The whole body; a wrong or hostile server must not fill the memory. */
export async function readBytes(
  { body }: Pick<HttpAnswer, 'body'>,
  most: number = MOST_BYTES,
): Promise<Buffer> {
  const pieces: Buffer[] = []
  let size = 0
  for await (const piece of body) {
    size += piece.length
    // Leaving the loop ends the transfer.
    if (size > most) throw new Error(`The answer is larger than ${most} bytes`)
    pieces.push(piece)
  }
  return Buffer.concat(pieces, size)
}

export const readText = async (answer: Pick<HttpAnswer, 'body'>, most = MOST_TEXT): Promise<string> =>
  (await readBytes(answer, most)).toString('utf8')

/** The text as it comes; a character that is cut in two waits for its rest. */
export async function* textPieces(body: AsyncIterable<Uint8Array>): AsyncGenerator<string> {
  const decoder = new StringDecoder('utf8')
  for await (const piece of body) yield decoder.write(piece as Buffer)
  yield decoder.end()
}

/** Each line as soon as it is complete, without its break; the last one may lack it. */
export async function* linesOf(body: AsyncIterable<Uint8Array>): AsyncGenerator<string> {
  // Kept in pieces: a line may hold a whole picture.
  let begun: string[] = []
  let length = 0
  for await (const text of textPieces(body)) {
    const [first, ...others] = text.split('\n')
    begun.push(first!)
    length += first!.length
    for (const next of others) {
      yield begun.join('').replace(/\r$/, '')
      begun = [next]
      length = next.length
    }
    if (length > MOST_TEXT) throw new Error(`A line of the answer is larger than ${MOST_TEXT} letters`)
  }
  const rest = begun.join('')
  if (rest) yield rest
}

/** A server that answered with a status outside of 200 to 299. */
export class StatusError extends Error {
  override readonly name = 'StatusError'
  constructor(
    readonly status: number,
    /** What the server said about it. */
    readonly text: string,
  ) {
    super(`HTTP ${status}`)
  }
}

/** Sends `json` where given, as POST, and answers the decoded JSON; any refusal is a `StatusError`. */
export async function askJson<Answer = unknown>({
  json,
  ...request
}: HttpRequest & { json?: unknown }): Promise<Answer> {
  const sent =
    json === undefined
      ? request
      : {
          method: 'POST',
          ...request,
          headers: { 'Content-Type': 'application/json', ...request.headers },
          body: JSON.stringify(json),
        }
  const answer = await send(sent)
  const text = await readText(answer)
  if (!answer.isOk) throw new StatusError(answer.status, text)
  return JSON.parse(text) as Answer
}
