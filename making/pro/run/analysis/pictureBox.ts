import { messageOf } from '@/common/basics'
import type { PictureBox } from '@/common/media'
import { inWords } from '@/common/reasons'
import type { UploadFile } from '@/making/analysis'
import type { RunChat } from '../progress'

const WHAT = 'Bilder-Box der Referenz'

export async function measureReferencePictureBox(
  { path }: UploadFile,
  { chat, isAside = false }: { chat: RunChat; isAside?: boolean },
): Promise<PictureBox | null> {
  const measure = globalThis.desktopApi?.ffmpeg?.measurePictureBox
  if (!measure) return null
  if (!path) {
    chat.notice(`${WHAT}: nicht gemessen — die Referenz liegt nicht als Datei vor`)
    return null
  }
  if (!isAside) chat.label(`${WHAT} wird gemessen…`)
  try {
    const answer = await measure(path)
    if (!answer.success) throw new Error(answer.error || 'unbekannter Fehler')
    const { box, reason } = answer
    if (!box) {
      chat.notice(`${WHAT}: keine gefunden${reason ? ` — ${reason}` : ''}`)
      return null
    }
    const { rect, pictures, split } = box
    const at = `${rect.w}×${rect.h} px bei ${rect.x},${rect.y}`
    const isSplit = split ? ' (geteiltes Bild, Rand = Bildrand)' : ''
    chat.notice(`${WHAT}: ${pictures.length} Bild(er) in einem Feld ${at}${isSplit}`)
    return box
  } catch (error) {
    console.warn('[proRunSteps] picture box:', messageOf(error))
    chat.notice(`${WHAT}: nicht gemessen — ${inWords(error)}`)
    return null
  } finally {
    if (!isAside) chat.label('')
  }
}
