import type { MessageOf } from '@/making/chat/messages'

/** What a card says where its film would be. */
export function withoutVideo(
  { videoError, appliedCount = 0 }: MessageOf<'pro_video'>,
  canRender: boolean,
): string {
  if (videoError)
    return `Der Schnitt liegt im Projekt, aber das Video dazu konnte nicht gerendert werden: ${videoError}`
  if (appliedCount > 0)
    return `${appliedCount} Schnitt-Schritte wurden in ein Projekt übernommen. Erzeuge das Video, um es hier anzusehen.`
  return canRender
    ? 'Das Video aus dieser Sitzung ist nicht mehr im Speicher — der Schnitt liegt aber im Projekt und lässt sich neu rendern.'
    : 'Das Video aus dieser Sitzung ist nicht mehr im Speicher.'
}
