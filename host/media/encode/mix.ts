/** Adds sounds of any level without one pushing the others down; only what would clip is held back. */
export const mixFilter = (inputs: number) =>
  `amix=inputs=${inputs}:duration=longest:dropout_transition=0:normalize=0,alimiter=level=0:latency=1`
