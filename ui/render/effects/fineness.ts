import type { EffectFrame } from './types'

type Fineness = Pick<EffectFrame, 'scale' | 'finer'>

/** What effects get as their scale: their own distances are as long in 4K as in HD. */
export const ownScale = ({ scale, finer = 1 }: Fineness) => scale * finer

/** From what an effect got back to pixels of the film, in which places and hand-made ways are kept. */
export const filmScale = ({ scale, finer = 1 }: Fineness) => scale / finer
