/**
 * Builds a CSS gradient running from top left to bottom right.
 */
export const thumbnailGradient = (first: string, second: string) =>
  `linear-gradient(135deg, ${first} 0%, ${second} 100%)`
