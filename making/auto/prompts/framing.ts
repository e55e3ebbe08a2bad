import type { Shot } from '@/making/script'
import { joinPresent } from './words'

const FRAMING_PHRASES: Readonly<Record<Shot['framing'], string>> = {
  wide: 'a wide shot, the whole figure small in its surroundings',
  full: 'a full shot, the whole figure filling the frame top to bottom',
  medium: 'a medium shot, from the waist up',
  close: 'a close-up on the face or the key detail',
  detail: 'an extreme close-up on one detail',
}

const FACING_PHRASES: Readonly<Record<Shot['facing'], string>> = {
  front: 'facing the camera',
  three_quarter: 'turned three-quarters to the camera',
  profile: 'in profile',
  back: 'seen from behind',
}

const VIEWPOINT_PHRASES: Readonly<Record<Shot['viewpoint'], string>> = {
  master: '',
  left: 'the camera a step to the left, seeing the scene from that side',
  right: 'the camera a step to the right, seeing the scene from that side',
  opposite: 'seen from the opposite side of the scene',
  over_shoulder:
    'over the shoulder of the person in the foreground, their head and shoulder dark and soft at the edge of the frame',
  pov: 'a point-of-view shot: the camera stands where their eyes are and we see what they see, so they are not in the picture',
}

const ANGLE_PHRASES: Readonly<Record<Shot['angle'], string>> = {
  eye: '',
  low: 'the camera low, near the ground, looking up at them so they loom',
  high: 'the camera high above head height, looking down so they look small in the place',
  overhead: "straight down from directly overhead, a bird's-eye view of the whole place",
  dutch: 'the camera tilted off level, the horizon slanted',
}

/** How the camera sees a shot. */
export const framingSentence = ({ framing, facing, viewpoint, angle }: Shot): string =>
  joinPresent([
    FRAMING_PHRASES[framing],
    FACING_PHRASES[facing],
    VIEWPOINT_PHRASES[viewpoint],
    ANGLE_PHRASES[angle],
  ])
