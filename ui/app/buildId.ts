import { BUILD_ID as BRIDGE_BUILD } from '@/host/bridge'

/** Names the build in logs: the date of the bridge and the version of the pages. */
export const BUILD_ID: string = import.meta.env.VITE_BUILD_ID ?? BRIDGE_BUILD
export const LOADED_AT = new Date().toISOString()
