import { counted } from '@/common/basics'
import type { MessageOf } from '@/making/chat/messages'

/** Whether another card brings the film. A run that was interrupted brings none. */
export const comesLater = ({ filmBy, restored }: MessageOf<'pro_video'>): boolean =>
  filmBy === 'laterCut' || (filmBy === 'run' && !restored)

const SAID_ALREADY = / Der Schnitt liegt im Projekt\.$/

/** What a card says where its film would be. */
export function withoutVideo(message: MessageOf<'pro_video'>, canRender: boolean): string {
  const { videoError, isCut = true, appliedCount = 0 } = message
  if (videoError && !isCut) return videoError
  if (videoError)
    return `Der Schnitt liegt im Projekt, aber das Video dazu konnte nicht gerendert werden: ${videoError.replace(SAID_ALREADY, '')}`
  if (appliedCount > 0) {
    const steps = counted(appliedCount, 'Schnitt-Schritt wurde', 'Schnitt-Schritte wurden')
    const applied = `${steps} in ein Projekt übernommen.`
    return comesLater(message) ? applied : `${applied} Erzeuge das Video, um es hier anzusehen.`
  }
  return canRender
    ? 'Das Video aus dieser Sitzung ist nicht mehr im Speicher — der Schnitt liegt aber im Projekt und lässt sich neu rendern.'
    : 'Das Video aus dieser Sitzung ist nicht mehr im Speicher.'
}
