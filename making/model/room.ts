import { clamp } from '@/common/basics'

/** Tokens that every model has for an answer. */
export const USUAL_ROOM = 4096
export const MOST_ROOM = 16_384

/** The tokens to ask for with a long answer: one that breaks off loses its end. */
export const roomFor = (tokens: number): number => clamp(Math.round(tokens), USUAL_ROOM, MOST_ROOM)
