/*
 * Puts lookup and research functions on the global object, while the page itself shows a single
 * word. The wrappers fill in the dependencies, so a caller passes little more than addresses,
 * paths and slots. Searches share two module variables with the other entries: the controller that
 * stops them and the list of status texts.
 */
import { defaultFetchBytes, researchEntities } from '@/making/lookup'
import {
  cropWindow,
  downloadPicture,
  findForSlots,
  frameAt,
  frameSignature,
  type InsertSlot,
  readPicture,
  realWebSearchDeps,
  refusedSources,
  steadySection,
  stripSignatures,
} from '@/making/research'

let stop = new AbortController()
const statuses: string[] = []

/** What tests drive the page with. */
const control = {
  readPicture: (address: string) => readPicture(address, defaultFetchBytes()),
  downloadPicture: (projectPath: string, address: string) =>
    downloadPicture(projectPath, address, defaultFetchBytes()),
  researchEntities: (entities: Parameters<typeof researchEntities>[0]) =>
    researchEntities(entities, { fetchBytes: defaultFetchBytes() }),
  // The flag decides which helpers are handed over: one for strips, or a pair that takes single
  // frames and their signatures.
  steadySection: (file: string, wanted: Parameters<typeof steadySection>[1], isWhole: boolean) =>
    steadySection(
      file,
      wanted,
      isWhole ? { signatures: stripSignatures } : { frameAt, signatureOf: frameSignature },
    ),
  cropWindow,
  refusedSources,
  async findForSlots(slots: InsertSlot[], projectPath: string, run?: string) {
    // An aborted controller stays aborted, so each search needs a new one. stop() reaches only the
    // search started last.
    stop = new AbortController()
    const picks = await findForSlots(slots, projectPath, realWebSearchDeps(), {
      run,
      signal: stop.signal,
      onStatus: (text) => void statuses.push(text),
    })
    return picks.map(({ media, log, decision }) => ({ media, log, decision }))
  },
  // This is the live list, and it keeps growing over all searches.
  statuses: () => statuses,
  stop: () => stop.abort(),
}
Object.assign(globalThis, { lookups: control })

declare global {
  var lookups: typeof control
}

export default function LookupsPage() {
  return <p className="p-6 text-text">lookups</p>
}
