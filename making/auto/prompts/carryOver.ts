import { directionIn, type Shot } from '@/making/script'
import { joinPresent, labelled } from './words'

const areThere = (names: readonly string[], one: string, more: string, what: string) =>
  names.length > 0 && `${names.join(' and ')} ${names.length > 1 ? more : one} ${what}`

export function returnToPlacePhrase({ continuity: { returnsTo } }: Pick<Shot, 'continuity'>): string {
  if (!returnsTo) return ''
  const { placeName, stillTrue = [], present = [], gone = [] } = returnsTo
  return joinPresent(
    [
      `we return to ${placeName || 'the same place'}, exactly as we last saw it — the same room, furniture and light`,
      stillTrue.join('; '),
      areThere(present, 'is', 'are', 'still here'),
      areThere(gone, 'has', 'have', 'left'),
    ],
    '; ',
  )
}

export const stillTrueIn = ({ continuity }: Pick<Shot, 'continuity'>): string =>
  (continuity.stillTrue ?? []).join('; ')
export const offFrameOf = ({ continuity }: Pick<Shot, 'continuity'>): string =>
  (continuity.offFrame ?? []).join('; ')

/** What a picture keeps of the shots before. */
export const placeContinuityLines = (shot: Shot, { hasDirection }: { hasDirection: boolean }): string[] =>
  [
    labelled('BACK IN THE SAME PLACE: ', returnToPlacePhrase(shot), '.'),
    labelled('WHERE EVERYONE IS (keep these distances): ', shot.continuity.mapLine ?? '', '.'),
    hasDirection ? labelled('DIRECTION: ', shot.continuity.direction ?? '', '.') : '',
    labelled('OFF FRAME: ', offFrameOf(shot), '.'),
    labelled('STILL TRUE: ', stillTrueIn(shot), '.'),
  ].filter(Boolean)

export const actionOf = ({ subjectAction, action }: Pick<Shot, 'subjectAction' | 'action'>): string =>
  subjectAction || action

/** The direction of a walk, unless the action says it already. */
export function directionUnlessTravel(shot: Shot): string {
  const { travel } = shot
  const isSaid = (travel === 'away' || travel === 'toward') && directionIn(actionOf(shot)) === travel
  return isSaid ? '' : (shot.continuity.direction ?? '').trim()
}

export function travelEndPhrase({ travel, continuity }: Pick<Shot, 'travel' | 'continuity'>): string {
  if (travel === 'toward') return 'the figure now nearer the camera, larger in the frame'
  if (travel !== 'away') return ''
  const turned = continuity.speakerId ? 'face still turned to the camera' : 'back to the camera'
  return `the figure now deeper in the place, ${turned}, smaller in the frame`
}

/** For clips that are held to a closing picture. */
export function endsOnSentence(shot: Shot): string {
  const end = shot.continuity.lastFrameHint.trim() || `the action finished — ${actionOf(shot)}`
  const travelled = labelled(', ', travelEndPhrase(shot))
  return `ENDS ON: ${end}. The last frame is the attached closing picture: the same people, clothes, objects and room as the opening one, the movement completed${travelled}; nothing appears, disappears or changes shape on the way.`
}
