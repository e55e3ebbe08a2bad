/** A short fingerprint of a text (FNV-1a, 32 bits); the same on every machine, no secret. */
export function fnv1aHash32(text: string): number {
  let hash = 2166136261
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 16777619)
  return hash >>> 0
}

/** The fingerprint by which files and chats are named. */
export function textHash(text: string): number {
  let hash = 0
  for (let at = 0; at < text.length; at++) hash = (Math.imul(hash, 31) + text.charCodeAt(at)) | 0
  return hash
}

export const shortHash = (text: string): string => (textHash(text) >>> 0).toString(36)
