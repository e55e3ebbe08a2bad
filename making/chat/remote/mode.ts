const bridge = () => globalThis.desktopApi?.remote

/** This copy works against a PC; whole requests of its chats are carried out there. */
export function sendsJobsToPc(): boolean {
  const remote = bridge()
  return Boolean(remote?.config && !remote.config.jobRunner && remote.job)
}

/** This copy carries out the requests of other devices, seen by nobody. */
export const isJobRunner = (): boolean => bridge()?.config?.jobRunner === true
