import { getFFmpegProcessor } from './processor'

interface Conversion {
  /** Of the files in memory. */
  name: string
  options: string[]
  /** 0 to 1. */
  onProgress?: (fraction: number) => void
}

/** The files lie in memory under fixed names: one after the other. */
let last: Promise<unknown> = Promise.resolve()

async function convert(file: Blob, { name, options, onProgress }: Conversion) {
  const processor = getFFmpegProcessor()
  await processor.load()
  const ffmpeg = processor.ffmpeg!
  const input = `${name}_input.mp4`
  const output = `${name}_output.mp4`
  const report = ({ progress }: { progress: number }) => onProgress?.(progress)
  try {
    await ffmpeg.writeFile(input, new Uint8Array(await file.arrayBuffer()))
    ffmpeg.on('progress', report)
    const code = await ffmpeg.exec(['-i', input, ...options, output])
    if (code !== 0) throw new Error('Das Video konnte nicht verkleinert werden.')
    return (await ffmpeg.readFile(output)) as Uint8Array<ArrayBuffer>
  } finally {
    ffmpeg.off('progress', report)
    for (const path of [input, output]) await ffmpeg.deleteFile(path).catch(() => {})
  }
}

/** Converts a film that only the page has. */
export function convertFile(file: Blob, conversion: Conversion): Promise<Uint8Array<ArrayBuffer>> {
  const work = last.then(() => convert(file, conversion))
  last = work.catch(() => {})
  return work
}
