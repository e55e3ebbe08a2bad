import type { PsdPicture } from './layers'

export interface PsdLayer extends Omit<PsdPicture, 'data'> {
  /** PNG, as large as the layer. */
  picture: Blob
}

export interface PsdFile {
  width: number
  height: number
  /** The topmost first. */
  layers: PsdLayer[]
  /** Looks that none of the pictures has, in the user's words. */
  lost: string[]
}

export type PsdAnswer = PsdFile | { error: string }

/** The layers of a PSD as pictures, masks and clippings worked in. Reading happens beside the page. */
export async function importPsdFile(file: Blob): Promise<PsdFile> {
  const buffer = await file.arrayBuffer()
  const worker = new Worker(new URL('./psd.worker.ts', import.meta.url), { type: 'module' })
  try {
    const answer = await new Promise<PsdAnswer>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<PsdAnswer>) => resolve(data)
      worker.onerror = ({ message }) => reject(new Error(message || 'Die Datei konnte nicht gelesen werden.'))
      worker.postMessage(buffer, [buffer])
    })
    if ('error' in answer) throw new Error(answer.error)
    return answer
  } finally {
    worker.terminate()
  }
}
