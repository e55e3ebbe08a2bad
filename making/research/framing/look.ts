/*
 * Turns frames into small brightness grids, either one by one from an address or as a whole strip
 * from the desktop host, and throws when a frame can't be read, so that callers can fall back or
 * skip it.
 */
import { lumaGrid } from '../pictures'
import type { Signature, SteadyDeps } from './steady'

const SIGNATURE = 16
const GRID = 64

const pictureAt = async (address: string): Promise<Blob> => {
  // A failed request and a bad status end in the same error.
  const answer = await fetch(address).catch(() => null)
  if (!answer?.ok) throw new Error('frame not readable')
  return answer.blob()
}

export const frameLumaGrid = async (address: string, size = GRID): Promise<number[]> =>
  lumaGrid(await pictureAt(address), size)

export const frameSignature = (address: string): Promise<Signature> => frameLumaGrid(address, SIGNATURE)

/** The host reads a whole stretch in one go. */
export const stripSignatures: NonNullable<SteadyDeps['signatures']> = async (file, stretch) => {
  const size = { width: SIGNATURE, height: SIGNATURE, isGrey: true }
  // Without the desktop host this is undefined and throws below, which sends the search for cuts
  // to single frames.
  const strip = await globalThis.desktopApi?.ffmpegEncodeAPI.frameStrip(file, { ...stretch, ...size })
  if (!strip?.success) throw new Error(strip?.error ?? 'frame not readable')
  // One grey value per cell, frames end to end: the third frame takes 512 to 767.
  const length = SIGNATURE ** 2
  return strip.times.map((atS, at) => ({
    atS,
    signature: strip.data.subarray(at * length, (at + 1) * length),
  }))
}
