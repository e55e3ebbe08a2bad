import type { Seen } from './seen'

/** Where nobody is seen, words of bodies would bring somebody. */
export const hasBodies = ({ people, inPart, shot }: Seen): boolean =>
  people.length > 0 || inPart.length > 0 || Boolean(shot.others)

/** Structured prompts take it as a paragraph. */
export const PHYSICS_PARAGRAPH =
  'PHYSICS: bodies move with weight and momentum — feet plant and push off the ground, cloth and hair follow the body a beat late; a held thing stays in the hand that holds it and meets every surface with resistance, nothing passes through anything; the feet stay on the solid ground they started on — the path, the floor, the grass — and nobody walks on water, on air, through a tree or a wall; a body that walks away shrinks in the frame and one that comes closer grows, the ground passing beneath the feet in the direction of the walk and never sliding against it; one continuous motion from the first frame to the last, every part of the body attached and in proportion throughout.'

/** Plain ones as a sentence. */
export const PHYSICS_SENTENCE =
  'Bodies move with weight and momentum: feet plant and push off the ground, cloth and hair follow the body a beat late, a held thing stays in the hand that holds it and meets every surface with resistance, nothing passes through anything, the feet stay on the solid ground they started on and nobody walks on water or on air, a body that walks away shrinks in the frame and one that comes closer grows, the ground passing beneath the feet in the direction of the walk and never sliding against it, one continuous motion from the first frame to the last, every limb attached and in proportion throughout'
