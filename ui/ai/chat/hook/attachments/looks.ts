import type { ChatAttachment } from './types'

/** What is found out about each video, also when a request has taken it from beside the field. */
const looks = new Map<number, Promise<ChatAttachment>>()

export const noteLook = (id: number, look: Promise<ChatAttachment>) => void looks.set(id, look)

export const lookedAt = (one: ChatAttachment): Promise<ChatAttachment> =>
  looks.get(one.id) ?? Promise.resolve(one)
