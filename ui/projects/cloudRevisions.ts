import { storedJson, storeJson } from '@/common/basics'
import type { HomeProjectEntry } from './entries'

/** Several people may use one computer; each has a cloud of their own. */
let user = ''
export const cloudUser = () => user
export const setCloudUser = (id: string) => void (user = id)

/** Each save of a project in the cloud raises its revision there. */
const seenKey = (projectId: string) => `zq_cloud_revision_${projectId}_${user}`
const sendingKey = (projectId: string) => `zq_cloud_sending_${projectId}_${user}`
const DELETED = 'zq_cloud_deleted_v1'

function read(key: string): number | null {
  const text = localStorage.getItem(key)
  return text === null ? null : Number(text)
}

/** The last state of a project that this computer has sent to the cloud or taken from there. */
const seenRevision = (projectId: string): number | null => read(seenKey(projectId))

/** An answer of the cloud can be older than the save that came after its question. */
const passed = new Set<string>()
const nameOf = (projectId: string, revision: number) => `${seenKey(projectId)} ${revision}`

export function rememberRevision(projectId: string, revision: number): void {
  passed.add(nameOf(projectId, revision))
  // Without room for it, the user is asked once more.
  storeJson(seenKey(projectId), revision)
  localStorage.removeItem(sendingKey(projectId))
}

/** Written down first: the cloud may get a state and its answer be lost. */
export const rememberSending = (projectId: string, revision: number) =>
  void storeJson(sendingKey(projectId), revision)

/** States that came from this computer, or that its user knows. */
const ownRevisions = (projectId: string): number[] =>
  [seenRevision(projectId), read(sendingKey(projectId))].filter((revision) => revision !== null)

/** What was deleted here is one's own too, when it comes back while the cloud still has it. */
export const isOwnRevision = (projectId: string, revision: number): boolean =>
  ownRevisions(projectId).includes(revision) ||
  passed.has(nameOf(projectId, revision)) ||
  wasDeleted(projectId, revision)

/** Two computers that go on from the same state don't choose the same number. */
const LONGEST_STEP = 2 ** 20

export const nextRevision = (projectId: string, there = 0): number =>
  Math.max(there, ...ownRevisions(projectId)) + 1 + Math.floor(Math.random() * LONGEST_STEP)

const deletedRevisions = () => storedJson<Record<string, number[]>>(DELETED) ?? {}

/** A deletion counts for the state that was deleted, whatever another computer saves afterwards. */
export function noteDeletedRevisions(
  entries: readonly Partial<Pick<HomeProjectEntry, 'id' | 'cloudOnly' | 'cloudRevision'>>[],
): void {
  const fresh = entries.flatMap(({ id, cloudOnly, cloudRevision }): [string, number[]][] => {
    const own = id && !cloudOnly ? ownRevisions(id) : []
    const known = own.length > 0 ? own : cloudRevision === undefined ? [] : [cloudRevision]
    return id && known.length > 0 ? [[id, known]] : []
  })
  if (fresh.length > 0) storeJson(DELETED, { ...deletedRevisions(), ...Object.fromEntries(fresh) })
}

/** Whether this computer has written down which states of a project it knows; a deletion takes only part of that along. */
export const knowsRevisions = (projectId: string): boolean =>
  seenRevision(projectId) !== null || Object.hasOwn(deletedRevisions(), projectId)

export const wasDeleted = (projectId: string, revision: number): boolean =>
  Boolean(deletedRevisions()[projectId]?.includes(revision))
