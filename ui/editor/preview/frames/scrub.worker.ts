import type { ScrubAnswer, ScrubRequest } from './scrubMessages'
import { ScrubReader } from './scrubReader'
import { pictureShrinker } from './smallPixels'

const port = globalThis as unknown as {
  onmessage: ((event: MessageEvent<ScrubRequest>) => void) | null
  postMessage(message: ScrubAnswer, transfer?: Transferable[]): void
}

const MOST_SPARE = 4
const spare: Uint8ClampedArray<ArrayBuffer>[] = []
const readers = new Map<number, ScrubReader>()

function memory(bytes: number) {
  const pixels = spare.pop()
  return pixels?.length === bytes ? pixels : new Uint8ClampedArray(bytes)
}

function free(pixels: Uint8ClampedArray<ArrayBuffer>) {
  if (spare.length < MOST_SPARE) spare.push(pixels)
}

function open(source: number, file: ConstructorParameters<typeof ScrubReader>[0]) {
  const reader = new ScrubReader(file, {
    shrink: pictureShrinker(memory),
    show(want, picture) {
      const pixels = memory(picture.pixels.length)
      pixels.set(picture.pixels)
      port.postMessage({ source, want, picture: { ...picture, pixels } }, [pixels.buffer])
    },
    free: ({ pixels }) => free(pixels),
    fail: ({ message }) => port.postMessage({ source, error: message }),
  })
  readers.set(source, reader)
}

port.onmessage = ({ data }) => {
  if (data.kind === 'spare') return free(data.pixels)
  if (data.kind === 'open') return open(data.source, data.file)
  const reader = readers.get(data.source)
  if (data.kind === 'want') reader?.want(data.want)
  if (data.kind === 'forget') reader?.forget(data.layer)
  if (data.kind !== 'close') return
  reader?.close()
  readers.delete(data.source)
}
