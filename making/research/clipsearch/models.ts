/** The models of this computer that the host's settings name: one that sees, one that reads. */
export const VISION_MODEL = 'look'
export const TEXT_MODEL = 'text'
