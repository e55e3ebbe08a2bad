import type { ServerKeys, ServerSettings } from '@/host/bridge'
import { setOwnGateway } from '@/host/keys'

/** What the user named in the settings; what is missing is left to the environment. */
export type OwnServers = Partial<ServerSettings> & ServerKeys

let own: Readonly<OwnServers> = {}

/** Read at each use, so that a change counts at once. */
export const ownServers = () => own

export function setOwnServers(next: OwnServers) {
  own = next
  setOwnGateway({ address: next.gatewayAddress, key: next.gatewayKey })
}
