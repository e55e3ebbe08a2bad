import { isWide, type Shot } from '@/making/script'
import { headsOf } from './people'
import type { Seen } from './seen'
import { joinPresent } from './words'

type Phrases<Key extends string> = Readonly<Record<Key, string>>

/** Of one person, of several, and of what is none. */
const FRAMING_PHRASES: Readonly<Record<Shot['framing'], readonly [string, string, string]>> = {
  wide: [
    'a wide shot, the whole figure small in its surroundings',
    'a wide shot, the whole figures small in their surroundings',
    'a wide shot of the whole place',
  ],
  full: [
    'a full shot, the whole figure filling the frame top to bottom',
    'a full shot, everybody whole from top to bottom',
    'a full shot, nothing of it cut off',
  ],
  medium: ['a medium shot, from the waist up', 'a medium shot, from the waist up', 'a medium shot'],
  close: ['a close-up on the face or the key detail', 'a close-up', 'a close-up'],
  detail: ['an extreme close-up on one detail', 'an extreme close-up', 'an extreme close-up on one detail'],
}

const SPEAKING_FACE = 'a close-up on the face'

const FACING_PHRASES: Phrases<Shot['facing']> = {
  front: 'facing the camera',
  three_quarter: 'turned three-quarters to the camera',
  profile: 'in profile',
  back: 'seen from behind',
}
const TURNED_ROUND =
  'seen from behind, the head turned round to the camera so that the face is clearly visible'

const VIEWPOINT_PHRASES: Phrases<Shot['viewpoint']> = {
  master: '',
  left: 'the camera a step to the left, seeing the scene from that side',
  right: 'the camera a step to the right, seeing the scene from that side',
  opposite: 'seen from the opposite side of the scene',
  over_shoulder: 'past their own shoulder, what lies before them in the picture too',
  pov: 'a point-of-view shot: we see what somebody sees, whose own face is not in the picture',
}

const ANGLE_PHRASES: Phrases<Shot['angle']> = {
  eye: '',
  low: 'the camera low, near the ground, looking up at them so they loom',
  high: 'the camera high above head height, looking down so they look small in the place',
  overhead: "straight down from directly overhead, a bird's-eye view of the whole place",
  dutch: 'the camera tilted off level, the horizon slanted',
}
/** Where the place isn't seen, nor the ground. */
const NEAR_ANGLES: Partial<Phrases<Shot['angle']>> = {
  low: 'seen from slightly below',
  high: 'seen from slightly above',
  overhead: 'seen from straight above',
  dutch: 'the camera tilted off level',
}

/** How the camera sees a shot. */
export function framingSentence(seen: Seen): string {
  const { shot, about, people, speaker, shoulder, isTurnedRound, kept } = seen
  const { framing, facing, viewpoint, angle } = shot
  const isPerson = about !== null && people.includes(about)
  const how = isTurnedRound ? TURNED_ROUND : FACING_PHRASES[facing]
  const side = shoulder
    ? `over the shoulder of ${shoulder.name}, whose head and shoulder are dark and soft at the edge of the ${kept ? 'part that is shown' : 'frame'}`
    : VIEWPOINT_PHRASES[viewpoint === 'over_shoulder' && facing !== 'back' ? 'master' : viewpoint]
  const [one, several, none] =
    speaker && framing === 'close' ? [SPEAKING_FACE, SPEAKING_FACE, ''] : FRAMING_PHRASES[framing]
  const hasWaist = framing !== 'medium' || !about?.animal
  const size = !isPerson || !hasWaist ? none : headsOf(people) > 1 ? several : one
  return joinPresent([
    kept?.side === 'height'
      ? size.replace('filling the frame top to bottom', 'with room above and below')
      : size,
    isPerson && framing !== 'detail' && (people.length > 1 ? `${about.name} ${how}` : how),
    side,
    (!isWide(shot) && NEAR_ANGLES[angle]) || ANGLE_PHRASES[angle],
  ])
}
