/*
 * Keeps the home page's list of projects and loads it from the host, an older listing or the
 * cache, whichever answers first in that order. A load filters out deleted projects, lets returned
 * ones in again and carries over what the cloud said before. Companions then hear of the result,
 * while covers and earlier removals go on without being waited for. Loads and changes may overlap,
 * which is noticed by the identity of the projects array.
 */
import { mayFail, messageOf, storedList, storeJson } from '@/common/basics'
import { createStore } from '@/common/store'
import { platformBridge } from '@/ui/shell/bridge'
import { CACHE_KEY, migrateTombstones, purgeBadProjectEntries } from './cleanups'
import { projectCompanions } from './companions'
import { makeMissingCovers } from './covers'
import { type HomeProjectEntry, hasPicture, PLACEHOLDER } from './entries'
import { dropRemovals } from './plans'
import { bringCompanionsBack, finishEarlierRemovals } from './removal'
import { returnedEntries, settleReturns, visibleEntries } from './tombstones'

interface ProjectList {
  projects: HomeProjectEntry[]
  loaded: boolean
  trouble?: string
  /** A folder with earlier projects whose disk is back. */
  formerRoot?: string | null
}

/** The user's projects as the page knows them. */
export const projectList = createStore<ProjectList>({ projects: [], loaded: false })

/** Pictures stay out of the page's small storage: the host has them. */
function writeCache(projects: readonly HomeProjectEntry[]) {
  // Only embedded pictures give way to the placeholder; a thumbnail with another kind of address
  // is stored as it is.
  const light = projects.map((entry) =>
    hasPicture(entry) && entry.thumbnail!.startsWith('data:') ? { ...entry, thumbnail: PLACEHOLDER } : entry,
  )
  storeJson(CACHE_KEY, light)
}

/**
 * Applies a change to the list as it is now and stores it unless told otherwise. The callback must
 * return a new array for a change: a load under way compares arrays by identity and would miss one
 * altered in place.
 */
export function changeProjects(
  change: (projects: HomeProjectEntry[]) => HomeProjectEntry[],
  { cached = true } = {},
): void {
  const projects = change(projectList.get().projects)
  projectList.set({ ...projectList.get(), projects })
  if (cached) writeCache(projects)
}

/** The best listing that answers: the host's, its older one, what this page remembers. */
interface Listing {
  entries: HomeProjectEntry[]
  fromHost: boolean
  trouble?: string
  formerRoot?: string | null
}

/**
 * Falls through from one source to the next. An error that the host reports is kept as trouble,
 * but reaches the result only when the older listing fails as well; a thrown one is just logged.
 */
async function readProjects(): Promise<Listing> {
  let trouble: string | undefined
  const log = (kind: string, all: number, visible: number) =>
    console.log(
      `[useProjects] Loaded ${all} ${kind} from file system (${visible} visible after tombstone filter)`,
    )
  try {
    const answer = await globalThis.desktopApi?.projectAPI.listAll()
    if (answer?.success === true && Array.isArray(answer.projects)) {
      const listed: HomeProjectEntry[] = answer.projects
      const returned = returnedEntries(listed)
      void welcome(returned)
      // Returned projects keep their marks until welcome has finished, so they are added by hand
      // to show at once. Filtering the listing by this set keeps the host's order.
      const visible = new Set([...visibleEntries(listed, 'id'), ...returned])
      const entries = listed.filter((entry) => visible.has(entry))
      log('UUID projects', answer.projects.length, entries.length)
      return { entries, fromHost: true, formerRoot: answer.formerRoot }
    }
    if (answer && !answer.success) {
      console.error('[useProjects] Failed to load UUID projects:', answer.error)
      trouble = answer.error
    }
  } catch (error) {
    console.error('[useProjects] Error loading UUID projects:', messageOf(error))
  }
  try {
    const answer = await platformBridge.project.listProjects()
    if (answer.success) {
      const listed = (answer.projects as (Partial<HomeProjectEntry> & { id: string; name: string })[]).map(
        (entry) => ({ thumbnail: null, path: null, projectType: 'video' as const, ...entry }),
      )
      const entries = visibleEntries(listed, 'id or name')
      log('projects', listed.length, entries.length)
      return { entries, fromHost: true }
    }
  } catch (error) {
    console.warn('[useProjects] File system API not available:', messageOf(error))
  }
  console.log('[useProjects] Using the cached project list')
  const entries = visibleEntries(storedList<HomeProjectEntry>(CACHE_KEY), 'id or name')
  return { entries, fromHost: false, trouble }
}

async function addCovers(entries: readonly HomeProjectEntry[]) {
  const covers = await makeMissingCovers(entries)
  // Leaving the list alone matters: a new array without new covers would make a running load start
  // over.
  if (covers.size === 0) return
  // The covers are laid over the present list and not over the entries passed in, so changes made
  // while the pictures were drawn survive.
  changeProjects((projects) =>
    projects.map((entry) => (covers.has(entry.id) ? { ...entry, thumbnail: covers.get(entry.id)! } : entry)),
  )
}

/** What the cloud said of the projects stands until it answers again. */
function withCloudMarks(entries: HomeProjectEntry[]): HomeProjectEntry[] {
  const known = new Map(projectList.get().projects.map((entry) => [entry.id, entry]))
  const listed = new Set(entries.map(({ id }) => id))
  // The host doesn't list projects that are only in the cloud, so they come over from the previous
  // list. One that is listed by now is left out here, or it would appear twice.
  const cloudOnly = [...known.values()].filter((entry) => entry.cloudOnly && !listed.has(entry.id))
  const marked = entries.map((entry) => {
    // This flag belongs to the single entry and hides the list of the same name above. An entry
    // that was in the cloud only and is listed now keeps its sync marks, but a revision of 7
    // becomes undefined.
    const { cloudOnly, cloudSynced, cloudUpdatedAt, cloudRevision } = known.get(entry.id) ?? {}
    if (!cloudSynced) return entry
    // What comes from the trash is another state than the one that lived on there.
    return { ...entry, cloudSynced, cloudUpdatedAt, cloudRevision: cloudOnly ? undefined : cloudRevision }
  })
  return [...visibleEntries(cloudOnly, 'id'), ...marked]
}

/**
 * Ids whose return is being dealt with. Another load can find the same project while its marks
 * still stand, and must not welcome it a second time.
 */
const arriving = new Set<string>()

/** Its marks go last: a page that ends before does it once more. */
async function welcome(returned: readonly HomeProjectEntry[]) {
  const fresh = returned.filter(({ id }) => !arriving.has(id))
  for (const { id } of fresh) arriving.add(id)
  dropRemovals(fresh.map(({ id }) => id))
  // One failure doesn't stop the rest: with a plain all, a rejection would leave the ids in the
  // set and the marks unsettled.
  await Promise.allSettled(fresh.map(bringCompanionsBack))
  settleReturns(fresh)
  for (const entry of fresh) {
    arriving.delete(entry.id)
    for (const companion of projectCompanions()) companion.onFoundAgain?.(entry)
  }
}

let loads = 0

export async function loadProjects({ quiet = false } = {}): Promise<void> {
  // A quiet load gives way to one that is running; others run side by side, hence a count and not
  // a flag.
  if (quiet && loads > 0) return
  loads++
  try {
    migrateTombstones()
    mayFail('[useProjects] purgeCorruptedProjects failed:', () => purgeBadProjectEntries())
    // Held for the comparison after the wait. If a rename or another load has replaced the array
    // by then, this listing may be older, so it is thrown away and read again.
    const { projects } = projectList.get()
    const { entries, fromHost, trouble, formerRoot } = await readProjects()
    // What was made, renamed or moved meanwhile is newer.
    if (projectList.get().projects !== projects) return await loadProjects()
    projectList.set({ projects: withCloudMarks(entries), loaded: true, trouble, formerRoot })
    // A list that came from the cache isn't written back. The host's entries are stored here
    // without the cloud marks added for the store.
    if (fromHost) writeCache(entries)
    for (const companion of projectCompanions()) companion.onListed?.(entries)
    if (fromHost) void addCovers(entries)
    void finishEarlierRemovals()
  } finally {
    loads--
  }
}
