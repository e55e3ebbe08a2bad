import type { ServerSettings } from '@/host/bridge'

/** What the user named in the settings; what is missing is left to the environment. */
export type OwnServers = Partial<ServerSettings> & { modelKey?: string; editingKey?: string }

let own: Readonly<OwnServers> = {}

/** Read at each use, so that a change counts at once. */
export const ownServers = () => own

export function setOwnServers(next: OwnServers) {
  own = next
}
