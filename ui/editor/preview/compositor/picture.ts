import type { PlacedPicture } from '@/common/export'
import type { ClipCover } from './ClipCover'
import type { ClipLook } from './clipLook'

/** A clip's picture as FFmpeg can place it in a film's frame. */
export type FilmPicture = Omit<PlacedPicture, keyof ClipLook | 'cover'> & ClipLook & { cover?: ClipCover }
