import { generateId, jsonOrNull } from '@/common/basics'
import {
  type Change,
  type ClientMessage,
  type ClipLock,
  type CollabOperation,
  type CollaborationRole,
  type Collaborator,
  canPerform,
  type LockHolder,
  SESSION_ENDED,
  type ServerMessage,
  type SharedContent,
} from '@/common/collaboration'
import { isPointerHeld } from '@/ui/editor/state'

const HEARTBEAT_MS = 10_000
/** A line that died while this computer slept, or went to another network, isn't told to be closed. */
const MOST_UNANSWERED = 6
/** A browser would wait for a computer that is off for minutes. */
const OPENS_WITHIN_MS = 15_000
const LONGEST_WAIT_MS = 30_000
const PRESENCE_MS = 200
const LOCKED_MS = 5 * 60_000
const SWEEP_MS = 30_000
const HAND_MS = 30
const NO_COLOUR = '#888888'

export interface CollabConflict {
  remoteOperation: { type: string; userId: string; userName: string; payload: unknown }
  localAction: { type: string; payload: unknown } | null
  description: string
  timestamp: number
  /** The own edit that waits for a decision. */
  operationId?: string
}

interface Events {
  /** Somebody else's edit is about to come: what the user did until now was done without knowing it. */
  beforeOp(): void
  remoteOp(operation: CollabOperation): void
  presence(users: Collaborator[]): void
  connection(connected: boolean): void
  /** Whoever holds the session has ended it. */
  ended(): void
  lockChange(clipId: string, lock: ClipLock | null): void
  conflict(conflict: CollabConflict): void
  /** What everybody starts from, after each opening, and which own edits are in it; null when nobody has said it yet. */
  content(content: SharedContent | null, arrived: readonly string[]): void
  ack(operationId: string): void
  refused(operationId: string | undefined, message: string): void
}
type Timer = ReturnType<typeof setTimeout>

/** One person's connection to those who work on the same project. */
export class CollaborationService {
  /** Until the server gives another one. */
  userId: string
  readonly userName: string
  readonly #key = crypto.randomUUID()
  #ws: WebSocket | null = null
  #sessionId: string | null = null
  #serverUrl: string | null = null
  #projectId: string | null = null
  #connected = false
  #attempts = 0
  #unanswered = 0
  #version = 0
  #role: CollaborationRole = 'editor'
  #users = new Map<string, Collaborator>()
  #locks = new Map<string, ClipLock>()
  #events: Partial<Events> = {}
  #sentPresenceAt = Number.NEGATIVE_INFINITY
  #nextPresence: { playheadPosition: number; selectedClipId: string | null } | null = null
  #timers: Partial<Record<'reconnect' | 'heartbeat' | 'presence' | 'sweep' | 'hand', Timer>> = {}
  /** What the others did meanwhile is known; until then an edit could undo it unseen. */
  #isGreeted = false
  /** A drag goes on from how all lay when it began: what comes meanwhile waits. */
  #news: ServerMessage[] = []

  constructor(userId: string, userName: string) {
    this.userId = userId
    this.userName = userName
  }

  /** One listener for each event; a later one takes its place. */
  on<Event extends keyof Events>(event: Event, listener: Events[Event]) {
    this.#events[event] = listener as Partial<Events>[Event]
  }

  connect(serverUrl: string, projectId: string): Promise<void> {
    this.#serverUrl = serverUrl
    this.#projectId = projectId
    return new Promise((resolve, reject) => {
      const ws = new WebSocket(serverUrl)
      this.#ws = ws
      const isCurrent = () => this.#ws === ws
      const giveUp = setTimeout(() => ws.close(), OPENS_WITHIN_MS)
      ws.onopen = () => {
        clearTimeout(giveUp)
        if (!isCurrent()) return
        this.#onOpen()
        resolve()
      }
      ws.onmessage = ({ data }) => isCurrent() && this.#takeIn(String(data))
      ws.onerror = () => reject(new Error('WebSocket connection failed'))
      ws.onclose = ({ code }) => {
        clearTimeout(giveUp)
        if (!isCurrent()) return
        if (code === SESSION_ENDED) this.#events.ended?.()
        else this.#onClose()
      }
    })
  }

  #onOpen() {
    this.#connected = true
    this.#isGreeted = false
    this.#attempts = 0
    this.#events.connection?.(true)
    const { userId, userName } = this
    this.#send({ kind: 'join', userId, userName, projectId: this.#projectId!, key: this.#key })
    this.#every('heartbeat', HEARTBEAT_MS, () => {
      // What everybody starts from may take its time.
      if (this.#isGreeted && ++this.#unanswered > MOST_UNANSWERED) {
        this.#ws?.close()
        return this.#onClose()
      }
      this.#send({ kind: 'heartbeat', userId: this.userId, timestamp: Date.now() })
    })
    this.#every('sweep', SWEEP_MS, () => this.#sweepLocks())
  }

  #onClose() {
    this.#ws = null
    this.#connected = false
    clearInterval(this.#timers.heartbeat)
    this.#events.connection?.(false)
    this.#reconnect()
  }

  #reconnect() {
    const [serverUrl, projectId] = [this.#serverUrl, this.#projectId]
    if (!serverUrl || !projectId) return
    clearTimeout(this.#timers.reconnect)
    const delay = Math.min(1000 * 2 ** this.#attempts++, LONGEST_WAIT_MS)
    this.#timers.reconnect = setTimeout(() => {
      // A failed socket closes, and that makes the next attempt. Who can't be reached for long holds nothing.
      if (!this.#connected) this.connect(serverUrl, projectId).catch(() => this.#forgetLocks())
    }, delay)
  }

  #every(name: 'heartbeat' | 'sweep', ms: number, run: () => void) {
    clearInterval(this.#timers[name])
    this.#timers[name] = setInterval(run, ms)
  }

  disconnect() {
    for (const timer of Object.values(this.#timers)) clearTimeout(timer)
    this.#timers = {}
    this.#news = []
    this.#nextPresence = null
    this.#forgetLocks()
    const ws = this.#ws
    if (ws) {
      this.#send({ kind: 'leave', userId: this.userId, sessionId: this.#sessionId })
      this.#ws = null
      ws.close()
    }
    this.#serverUrl = null
    this.#connected = false
    this.#sessionId = null
    this.#users.clear()
    this.#events.connection?.(false)
  }

  /** The edit, also when it has to wait for a connection; null when the role forbids it. */
  sendOperation(
    type: string,
    payload: Change,
    isLate = false,
    madeOn: string[] = [],
  ): CollabOperation | null {
    if (!canPerform(this.#role, type)) {
      console.warn(`[CollaborationService] Action '${type}' denied for role '${this.#role}'`)
      return null
    }
    const { userId } = this
    const operation = {
      id: generateId('op'),
      userId,
      type,
      payload,
      timestamp: Date.now(),
      version: this.#version,
      madeOn,
    }
    this.#sendEdit(operation, isLate)
    return operation
  }

  /** Once more, knowing what the others did: after a refusal, or when the connection is back. */
  resend = (operation: CollabOperation) => this.#sendEdit(operation, true)

  #sendEdit(operation: CollabOperation, isLate: boolean) {
    if (!this.#isGreeted) return
    this.#send({
      kind: 'operation',
      operation: { ...operation, version: this.#version },
      sessionId: this.#sessionId,
      isLate,
    })
  }

  /** Everybody has the same again. */
  isInStep() {
    this.#isGreeted = true
  }

  sendContent(content: SharedContent) {
    this.#send({ kind: 'content', content })
  }

  sendPresence(playheadPosition: number, selectedClipId: string | null) {
    const elapsed = performance.now() - this.#sentPresenceAt
    this.#nextPresence = { playheadPosition, selectedClipId }
    if (elapsed >= PRESENCE_MS) this.#emitPresence()
    else this.#timers.presence ??= setTimeout(() => this.#emitPresence(), PRESENCE_MS - elapsed)
  }

  #emitPresence() {
    clearTimeout(this.#timers.presence)
    delete this.#timers.presence
    if (!this.#nextPresence) return
    const { userId, userName } = this
    this.#send({ kind: 'presence', userId, userName, ...this.#nextPresence })
    this.#nextPresence = null
    this.#sentPresenceAt = performance.now()
  }

  setRole = (role: CollaborationRole) => void (this.#role = role)
  getRole = () => this.#role
  getUsers = () => [...this.#users.values()]
  isConnected = () => this.#connected
  getVersion = () => this.#version

  lockClip(clipId: string) {
    const { userId, userName } = this
    this.#send({ kind: 'lock', userId, userName, clipId, sessionId: this.#sessionId })
  }

  unlockClip(clipId: string) {
    // Without an answer yet, it may become one's own.
    if (this.isClipLocked(clipId)) return
    this.#send({ kind: 'unlock', userId: this.userId, clipId, sessionId: this.#sessionId })
    this.#setLock(clipId, null)
  }

  isClipLocked = (clipId: string) => {
    const lock = this.#locks.get(clipId)
    return lock !== undefined && lock.userId !== this.userId
  }
  getClipLockInfo = (clipId: string) => this.#locks.get(clipId) ?? null
  getAllLocks = () => new Map(this.#locks)

  #setLock(clipId: string, lock: ClipLock | null) {
    if (lock) this.#locks.set(clipId, lock)
    else this.#locks.delete(clipId)
    this.#events.lockChange?.(clipId, lock)
  }

  #forgetLocks(isGone = (_holder: string) => true) {
    for (const [clipId, { userId }] of this.getAllLocks()) if (isGone(userId)) this.#setLock(clipId, null)
  }

  #sweepLocks() {
    for (const [clipId, { userId, timestamp }] of this.getAllLocks()) {
      if (Date.now() - timestamp < LOCKED_MS) continue
      if (userId === this.userId) this.unlockClip(clipId)
      else this.#setLock(clipId, null)
    }
  }

  #send(message: ClientMessage) {
    if (this.#ws?.readyState === WebSocket.OPEN) this.#ws.send(JSON.stringify(message))
  }

  #takeIn(text?: string) {
    const message = jsonOrNull<ServerMessage>(text)
    if (text) this.#unanswered = 0
    if (message) this.#news.push(message)
    clearTimeout(this.#timers.hand)
    while (this.#news.length > 0 && !isPointerHeld()) this.#receive(this.#news.shift()!)
    if (this.#news.length > 0) this.#timers.hand = setTimeout(() => this.#takeIn(), HAND_MS)
  }

  #tellPresence = () => this.#events.presence?.(this.getUsers())

  #receive(message: ServerMessage) {
    switch (message.kind) {
      case 'sync': {
        this.#sessionId = message.sessionId ?? this.#sessionId
        this.userId = message.userId ?? this.userId
        this.#version = message.version ?? 0
        if (message.role) this.#role = message.role
        if (Array.isArray(message.users)) {
          this.#users = new Map(message.users.map((user) => [user.id, user]))
          this.#tellPresence()
        }
        // Others may have left theirs while there was no connection.
        this.#forgetLocks()
        for (const [clipId, lock] of Object.entries(message.locks ?? {})) this.#setLock(clipId, lock)
        this.#events.content?.(message.content ?? null, message.arrived ?? [])
        return
      }
      case 'join': {
        const { userId: id, userName: name, color = NO_COLOUR } = message
        this.#users.set(id, { id, name, color, lastSeen: Date.now() })
        return this.#tellPresence()
      }
      case 'leave':
        this.#users.delete(message.userId)
        this.#forgetLocks((holder) => holder === message.userId)
        return this.#tellPresence()
      case 'operation': {
        const { operation } = message
        const isOwn = operation.userId === this.userId
        if (!isOwn) this.#events.beforeOp?.()
        this.#version = Math.max(this.#version, operation.version + 1)
        if (!isOwn) this.#events.remoteOp?.(operation)
        return
      }
      case 'ack':
        if (typeof message.version === 'number') this.#version = message.version
        return this.#events.ack?.(message.operationId)
      case 'presence': {
        const { userId: id, userName: name = 'Unknown', color = NO_COLOUR, kind: _, ...place } = message
        if (id === this.userId) return
        const known = this.#users.get(id) ?? { id, name, color }
        this.#users.set(id, { ...known, ...place, id, lastSeen: Date.now() })
        return this.#tellPresence()
      }
      case 'lock-released':
        return this.#setLock(message.clipId, null)
      case 'lock-acquired':
      case 'lock-denied': {
        const holder: LockHolder | undefined = message.kind === 'lock-denied' ? message.holder : message
        if (!holder) return
        const { userId, userName: username = 'Unknown', color = NO_COLOUR, timestamp = Date.now() } = holder
        return this.#setLock(message.clipId, { userId, username, color, timestamp })
      }
      case 'error': {
        const { message: text = 'Conflicting edit detected', remoteOp, localOp = null, operationId } = message
        console.error('[CollaborationService] Server error:', message.message)
        if (!message.conflict) return this.#events.refused?.(operationId, text)
        return this.#events.conflict?.({
          remoteOperation: {
            type: remoteOp?.type ?? 'unknown',
            userId: remoteOp?.userId ?? '',
            userName: remoteOp?.userName ?? 'Unknown User',
            payload: remoteOp?.payload,
          },
          localAction: localOp,
          description: text,
          timestamp: Date.now(),
          operationId,
        })
      }
    }
  }
}
