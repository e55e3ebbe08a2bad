export { makeSharpPieces, sharpReport } from './make'
export { pieceActions } from './pieces'
export { dropUnused, type SharpPrefetch, sharpPrefetch } from './prefetch'
export type * from './types'
