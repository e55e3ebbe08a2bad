import { base64Of } from '@/common/media'
import { cutOutPicture } from '../../gateway'
import { saveFile } from '../crop'
import type { OutsideDeps } from '../types'

/** Has the gateway take the background away. */
export const cutOut: OutsideDeps['cutOut'] = async ({ url }, projectPath) => {
  const picture = url ? await fetch(url) : null
  if (!picture?.ok) throw new Error('Das Bild ist nicht lesbar')
  const { png_b64, width, height } = await cutOutPicture(await base64Of(await picture.blob()))
  if (!png_b64) throw new Error('Es kam kein freigestelltes Bild zurück')
  const file = await (await fetch(`data:image/png;base64,${png_b64}`)).blob()
  return { ...(await saveFile(projectPath, file, 'image')), type: 'image', duration: 0, width, height }
}
