import { pictureKind } from './pictures'

/** So much of a file tells whether its picture moves. */
export const PICTURE_HEAD_BYTES = 65_536

const nameAt = (bytes: Uint8Array, at: number) => String.fromCharCode(...bytes.subarray(at, at + 4))

/** A PNG says so before its first picture. */
function isMovingPng(bytes: Uint8Array): boolean {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  // Each part has its length, its name and a checksum.
  for (let at = 8; at + 8 <= bytes.length; at += view.getUint32(at) + 12) {
    const name = nameAt(bytes, at + 4)
    if (name === 'acTL' || name === 'IDAT') return name === 'acTL'
  }
  return false
}

/** Whether the picture may move that a file begins with; a GIF tells only at its end. */
export function mayMove(head: Uint8Array): boolean {
  switch (pictureKind(head)) {
    case 'gif':
      return true
    case 'png':
      return isMovingPng(head)
    case 'webp':
      return nameAt(head, 12) === 'VP8X' && (head[20]! & 2) !== 0
    case 'avif': {
      const brands = head.subarray(8, new DataView(head.buffer, head.byteOffset).getUint32(0))
      return String.fromCharCode(...brands).includes('avis')
    }
    default:
      return false
  }
}
