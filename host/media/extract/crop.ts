/** Keeps the upper part of a picture, without subtitles burned into its bottom. */
export const cutBottom = (share: number | undefined) =>
  share && share > 0 && share < 0.5 ? [`crop=iw:trunc(ih*${(1 - share).toFixed(3)}/2)*2:0:0`] : []
