/** A page of hits that a service would give. */
interface StockQuery {
  query: string
  /**
   * Counts from 1; page 0 would put ids below 1.
   */
  page: number
  count: number
  /** Of every piece of music. */
  trackSeconds: number
  /** Of a file of that kind, the same for all hits. */
  fileOf: (kind: StockFile) => string
}

/**
 * The last part of a file's address; the same names look up its path on disk and its content type.
 */
export type StockFile = 'film.mp4' | 'picture.jpg' | 'sound.mp3' | 'moving.gif'

/** Hits that each search finds in all. */
const TOTAL = 40

/**
 * Gives the part of the TOTAL hits that one page covers and leaves the shape of a hit to the
 * callback. Ids run on over the pages: with 15 to a page, hit 16 is the first of page 2, and its
 * title is the query followed by 16.
 */
function hits<Hit>({ query, page, count }: StockQuery, hit: (id: number, title: string) => Hit): Hit[] {
  const from = (page - 1) * count
  // The last page is cut to what remains: with 15 to a page, page 3 starts after 30 and gives hits
  // 31 to 40. Page 4 has 40 - 45 = -5 left and gives an empty list.
  return Array.from({ length: Math.max(0, Math.min(count, TOTAL - from)) }, (_, i) =>
    hit(from + i + 1, `${query} ${from + i + 1}`),
  )
}

const slug = (title: string) => title.replaceAll(' ', '-')

/**
 * The key is fixed when the table below is built, while the search comes with the request. It
 * names the list in the answer and also the folder in a hit's address, so videos and photos share
 * one shape with the fields of both.
 */
const pexels = (key: 'videos' | 'photos') => (search: StockQuery) => ({
  page: search.page,
  per_page: search.count,
  total_results: TOTAL,
  [key]: hits(search, (id, title) => ({
    id,
    url: `https://www.pexels.com/${key}/${slug(title)}-${id}/`,
    alt: title,
    width: 320,
    height: 180,
    duration: 2,
    image: search.fileOf('picture.jpg'),
    avg_color: '#334455',
    photographer: 'Ada',
    photographer_url: 'https://www.pexels.com/@ada',
    user: { name: 'Ada', url: 'https://www.pexels.com/@ada' },
    src: {
      medium: search.fileOf('picture.jpg'),
      large: search.fileOf('picture.jpg'),
      original: search.fileOf('picture.jpg'),
    },
    video_files: [
      { quality: 'hd', link: search.fileOf('film.mp4') },
      { quality: 'sd', link: search.fileOf('film.mp4') },
    ],
  })),
})

const giphy = (search: StockQuery) => ({
  data: hits(search, (id, title) => {
    // One object stands behind all five sizes, so changing it in place would change them together.
    // Width and height are strings here, not numbers as in the pexels hits.
    const picture = { url: search.fileOf('moving.gif'), width: '120', height: '90' }
    return {
      id: `${slug(search.query)}-${id}`,
      title,
      images: {
        fixed_width_small: picture,
        fixed_width: picture,
        fixed_height: picture,
        original: picture,
        fixed_height_still: picture,
      },
    }
  }),
  meta: { status: 200, msg: 'OK' },
})

/** By service and path, as the services document them. */
export const STOCK_ANSWERS: Readonly<Record<string, (search: StockQuery) => object>> = {
  '/pexels/videos/search': pexels('videos'),
  '/pexels/videos/popular': pexels('videos'),
  '/pexels/v1/search': pexels('photos'),
  '/pexels/v1/curated': pexels('photos'),
  '/freesound/apiv2/search/text/': (search) => ({
    count: TOTAL,
    next: search.page * search.count < TOTAL ? 'more' : null,
    results: hits(search, (id, name) => ({
      id,
      name,
      duration: 1.5,
      username: 'ada',
      license: 'https://creativecommons.org/licenses/by/4.0/',
      tags: ['wind'],
      download: 'https://freesound.org/needs/sign-in',
      previews: { 'preview-hq-mp3': search.fileOf('sound.mp3') },
    })),
  }),
  '/jamendo/v3.0/tracks/': (search) => ({
    headers: { status: 'success', results_fullcount: TOTAL },
    results: hits(search, (id, name) => ({
      id: String(id),
      name,
      artist_name: 'Ada',
      duration: search.trackSeconds,
      audio: search.fileOf('sound.mp3'),
      image: search.fileOf('picture.jpg'),
      license_ccurl: 'https://creativecommons.org/licenses/by-nc/4.0/',
      musicinfo: { tags: { genres: ['ambient', 'chillout', 'piano'] } },
    })),
  }),
  '/giphy/v1/gifs/trending': giphy,
  '/giphy/v1/gifs/search': giphy,
  '/giphy/v1/stickers/trending': giphy,
  '/giphy/v1/stickers/search': giphy,
}
