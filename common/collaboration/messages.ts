import type { Change, SharedContent } from './changes'
import type { CollaborationRole } from './roles'

/** The code with which the server closes when its session is over; other connections come back. */
export const SESSION_ENDED = 4000

export interface CollabOperation {
  /** Unique in its session. */
  id: string
  userId: string
  /** The type of the editor's action. */
  type: string
  payload: Change
  timestamp: number
  version: number
  /** The edits of the same person that nobody had answered by then. */
  madeOn?: string[]
}

export interface Collaborator {
  id: string
  name: string
  color: string
  /** Seconds. */
  playheadPosition?: number
  selectedClipId?: string | null
  /** Milliseconds; of the last message about this person. */
  lastSeen?: number
}

export interface ClipLock {
  userId: string
  username: string
  color: string
  timestamp: number
}

export interface LockHolder {
  userId: string
  userName?: string
  color?: string
  timestamp?: number
}

/** One JSON text a message. */
export type ClientMessage =
  /** The key is known to nobody else: by it a person is the same after a broken connection. */
  | { kind: 'join'; userId: string; userName: string; projectId: string; key?: string }
  | { kind: 'leave'; userId: string; sessionId: string | null }
  | {
      kind: 'operation'
      operation: CollabOperation
      sessionId: string | null
      /** Made by no hand, or before it could know who has a clip in hand now: that doesn't keep it out. */
      isLate?: boolean
    }
  | {
      kind: 'presence'
      userId: string
      userName: string
      playheadPosition: number
      selectedClipId: string | null
    }
  | { kind: 'lock'; userId: string; userName: string; clipId: string; sessionId: string | null }
  | { kind: 'unlock'; userId: string; clipId: string; sessionId: string | null }
  | { kind: 'heartbeat'; userId: string; timestamp: number }
  /** The first one in a session says what everybody starts from. */
  | { kind: 'content'; content: SharedContent }

export type ServerMessage =
  | {
      kind: 'sync'
      /** What the one who hears this is called here. */
      userId?: string
      sessionId?: string
      version?: number
      users?: Collaborator[]
      locks?: Record<string, ClipLock>
      role?: CollaborationRole
      /** Null when nobody has given it yet. */
      content?: SharedContent | null
      /** The ids of one's own edits that it has, of the last ones. */
      arrived?: string[]
    }
  | { kind: 'join'; userId: string; userName: string; color?: string }
  | { kind: 'leave'; userId: string }
  | { kind: 'operation'; operation: CollabOperation }
  | { kind: 'ack'; version?: number; operationId: string }
  | {
      kind: 'presence'
      userId: string
      userName?: string
      color?: string
      playheadPosition?: number
      selectedClipId?: string | null
    }
  | { kind: 'lock-acquired'; clipId: string; userId: string; userName?: string; color?: string }
  | { kind: 'lock-released'; clipId: string }
  | { kind: 'lock-denied'; clipId: string; holder?: LockHolder }
  | { kind: 'heartbeat' }
  | {
      kind: 'error'
      message?: string
      conflict?: boolean
      /** The operation that was not taken. */
      operationId?: string
      remoteOp?: { type?: string; userId?: string; userName?: string; payload?: unknown }
      localOp?: { type: string; payload: unknown }
    }
