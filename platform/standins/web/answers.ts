/*
 * Builds the answers of an encyclopedia, a media archive, a product list and picture and web
 * searches from one small set of things. A function is picked by service and path, reads the
 * search words from the address, finds things with them and puts these into the shape of that
 * service. Pictures are not made here: the answers only carry addresses from the functions that
 * the caller passes in. What is returned as text is meant as a page, anything else as JSON.
 */
import type { LogoBox } from './pictures'
import { findThings, THINGS, type Thing } from './things'

export interface WebQuery {
  url: URL
  pictureOf: (thing: Thing, format?: string, size?: string) => string
  /** What the picture search finds beside the pictures of things. */
  photos: readonly (Photo & { address: (size: string) => string })[]
}

export interface Photo {
  title: string
  colour: string
  logo?: LogoBox
}

const WIDE = '1200x800'
/**
 * Works only on addresses that contain the wide size; others come back unchanged, so a 300x200
 * picture is its own thumbnail.
 */
const small = (url: string) => url.replace(WIDE, '640x427')

const encoded = (text: string) => encodeURIComponent(text)

/** An entry of an encyclopedia or media archive, by its number. */
const pagesOf = <Page>(pages: Page[]) => ({
  query: { pages: Object.fromEntries(pages.map((page, at) => [String(100 + at), page])) },
})

const articles = (language: 'en' | 'de') => {
  return ({ url, pictureOf }: WebQuery) => {
    const { searchParams } = url
    const titles = searchParams.get('titles')
    // A title must match as a whole, apart from upper and lower case, while a search goes by words
    // and by the language of this encyclopedia.
    const found = titles
      ? THINGS.filter(({ title }) => title.toLowerCase() === titles.toLowerCase())
      : findThings(searchParams.get('gsrsearch') ?? '', language)
    // An unknown title is answered with an entry under -1 that is marked as missing. A search that
    // finds nothing gets an empty set of pages instead.
    if (titles && found.length === 0) return { query: { pages: { '-1': { title: titles, missing: '' } } } }
    if (searchParams.get('generator') === 'images') return filesOf(found, pictureOf)
    // The index holds the rank from 1, because the pages become an object keyed by number and no
    // longer a list.
    return pagesOf(
      found.slice(0, 3).map((thing, at) => ({
        pageid: 100 + THINGS.indexOf(thing),
        index: at + 1,
        title: thing.title,
        extract: thing.text[language],
        pageprops: thing.isAmbiguous ? { disambiguation: '' } : undefined,
        original: { source: pictureOf(thing, 'jpg', WIDE) },
      })),
    )
  }
}

/** Photos in the formats that archives have, the first one too small to use. */
const filesOf = (things: readonly Thing[], pictureOf: WebQuery['pictureOf']) =>
  pagesOf(
    things.flatMap((thing) =>
      [
        { format: 'jpg', width: 300, height: 200 },
        { format: 'svg', width: 1600, height: 900 },
        { format: 'jpg', width: 1200, height: 800 },
        { format: 'png', width: 1200, height: 800 },
      ].map(({ format, width, height }) => {
        // The address asks for the same size that the entry states, so the picture that is drawn
        // for it fits its description.
        const address = pictureOf(thing, format, `${width}x${height}`)
        const mime = format === 'svg' ? 'image/svg+xml' : format === 'png' ? 'image/png' : 'image/jpeg'
        const info = {
          url: address,
          thumburl: small(address),
          descriptionurl: `${address}#about`,
          mime,
          width,
          height,
          extmetadata: { Artist: { value: '<a href="/ada">Ada</a>' } },
        }
        return { title: `File:${thing.title} (2019).${format}`, imageinfo: [info] }
      }),
    ),
  )

/**
 * Only things with a brand are products. The picture address gets a number before its ending,
 * 1200x800.jpg becoming 1200x800.400.jpg; the server accepts that part but still draws 1200 by
 * 800.
 */
const products = ({ url, pictureOf }: WebQuery) => ({
  products: findThings(url.searchParams.get('search_terms') ?? '')
    .filter(({ brand }) => brand)
    .map((thing) => ({
      product_name: `${thing.title} 330 ml`,
      brands: thing.brand,
      image_front_url: pictureOf(thing, 'jpg', WIDE).replace(/\.jpg$/, '.400.jpg'),
    })),
})

const openverse = ({ url, pictureOf }: WebQuery) => ({
  results: findThings(url.searchParams.get('q') ?? '').map((thing) => ({
    title: thing.title,
    url: pictureOf(thing, 'jpg', WIDE),
    thumbnail: small(pictureOf(thing, 'jpg', WIDE)),
    width: 1200,
    height: 800,
    creator: 'Ada',
    license: 'by',
    license_version: '4.0',
    foreign_landing_url: `${pictureOf(thing)}#page`,
    tags: [{ name: 'photo' }],
  })),
})

/**
 * A year from 2000 to 2099 is taken out first, since a thing is found only if it has every word:
 * "Bicycle 2024" would find nothing. The title is encoded twice, once for the news address and
 * once more because that address is itself a parameter, so the space in "Eiffel Tower" ends up as
 * %2520.
 */
const resultPage = ({ url }: WebQuery) =>
  findThings(url.searchParams.get('q')?.replace(/\b20\d\d\b/, '') ?? '')
    .map(
      ({ title, text }) => `<div class="result"><h2>
  <a rel="nofollow" class="result__a" href="//duckduckgo.com/l/?uddg=${encoded(`https://news.example/${encoded(title)}`)}&amp;rut=1"><b>${title}</b> &amp; more</a></h2>
  <a class="result__snippet" href="#">${text.en}</a></div>`,
    )
    .join('\n')

/** The search page of pictures hands out the token that its list asks for. */
const searchPage = () => `<script>vqd="4-1234567890";</script>`

const pictures = ({ url, pictureOf, photos }: WebQuery) => {
  const query = url.searchParams.get('q') ?? ''
  // Things come first and are matched by whole words, photos by any part of their title: "ike"
  // finds a photo called "Bike" but not the thing "Bicycle". An empty query finds no thing, but
  // all photos.
  const found = [
    ...findThings(query).map((thing) => ({
      title: thing.title,
      image: pictureOf(thing, 'webp', WIDE),
      thumbnail: pictureOf(thing, 'jpg', '320x213'),
    })),
    ...photos
      .filter(({ title }) => title.toLowerCase().includes(query.toLowerCase()))
      .map(({ title, address }) => ({ title, image: address(WIDE), thumbnail: address('640x427') })),
  ]
  const common = { width: 1200, height: 800, source: 'Bing' }
  // Numbers the joined list from 1, so that each hit has a page address of its own, whether it is
  // a thing or a photo.
  return { results: found.map((one, at) => ({ ...one, ...common, url: `https://photos.example/${at + 1}` })) }
}

/** By service and path; texts are pages, the rest is JSON. */
export const WEB_ANSWERS: Readonly<Record<string, (query: WebQuery) => unknown>> = {
  '/wikipedia/w/api.php': articles('en'),
  '/wikipedia_de/w/api.php': articles('de'),
  '/commons/w/api.php': ({ url, pictureOf }) =>
    filesOf(findThings(url.searchParams.get('gsrsearch') ?? ''), pictureOf),
  '/openfoodfacts/cgi/search.pl': products,
  '/openverse/v1/images/': openverse,
  '/duckduckgo/html/': resultPage,
  '/duckduckgo/': searchPage,
  '/duckduckgo/i.js': pictures,
}
