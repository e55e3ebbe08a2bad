import { emojiSvgUrl } from './emoji'

/** An emoji of the program's own texts: many systems have no font for them. */
export const Emoji = ({ of: emoji }: { of: string }) => (
  <img src={emojiSvgUrl(emoji)} alt={emoji} className="inline-block size-[1.1em] align-[-0.15em]" />
)
