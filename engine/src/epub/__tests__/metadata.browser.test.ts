/*
 * Checks how the package's metadata becomes the book's own, and how clock values become seconds.
 * The helper read wraps a fragment in a package document and sends it through getMetadata and
 * bookMetadata, returning both the parsed and the final form. Expectations can thus reach either
 * stage.
 */
import { expect, test } from 'vitest'
import { bookMetadata } from '../bookMetadata'
import { parseClock } from '../clock'
import { getIdentifier, getMetadata } from '../metadata'

function read(metadata: string, attributes = '') {
  const opf = new DOMParser().parseFromString(
    `<package xmlns="http://www.idpf.org/2007/opf" ${attributes}><metadata
      xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:opf="http://www.idpf.org/2007/opf">${metadata}</metadata></package>`,
    'application/xml',
  )
  const { parsed, rendition, media } = getMetadata(opf)
  return { book: bookMetadata(parsed, getIdentifier(opf)), parsed, rendition, media }
}

test('takes titles, people and subjects with what refines them', () => {
  // Ann has two roles and is listed under both, while Bob's unknown role leaves him an author. The
  // publisher element wins over Eve's role, and the empty subject is dropped.
  const { book, parsed } = read(`
    <dc:title id="t">The  Book</dc:title><dc:title id="s">A Tale</dc:title>
    <meta refines="#t" property="file-as">Book, The</meta>
    <meta refines="#s" property="title-type">subtitle</meta>
    <dc:creator id="a">Ann</dc:creator>
    <meta refines="#a" property="role" scheme="marc:relators">aut</meta>
    <meta refines="#a" property="role" scheme="marc:relators">ill</meta>
    <dc:creator id="b">Bob</dc:creator><meta refines="#b" property="role">xyz</meta>
    <dc:creator opf:role="trl" opf:file-as="Cee, C.">C. Cee</dc:creator>
    <dc:contributor>Dan</dc:contributor>
    <dc:contributor opf:role="pbl">Eve</dc:contributor>
    <dc:publisher>House</dc:publisher>
    <dc:subject opf:term="FIC">Fiction</dc:subject><dc:subject/>
    <meta property="dcterms:modified">2024</meta>
    <meta property="belongs-to-collection" id="c">Series</meta>
    <meta refines="#c" property="belongs-to-collection" id="c">Itself</meta>`)
  expect(book).toMatchObject({
    title: 'The Book',
    sortAs: 'Book, The',
    subtitle: 'A Tale',
    author: [{ name: 'Ann' }, { name: 'Bob' }],
    illustrator: [{ name: 'Ann' }],
    translator: [{ name: 'C. Cee', sortAs: 'Cee, C.' }],
    contributor: [{ name: 'Dan' }],
    publisher: 'House',
    subject: [{ name: 'Fiction', code: 'FIC' }],
    modified: '2024',
    identifier: '',
  })
  // The last meta has the id that it refines. Reading must stop after one level and not follow the
  // circle.
  expect(parsed.belongsToCollection).toMatchObject([{ belongsToCollection: { value: 'Itself' } }])
})

test('takes the layout, the narration and the identifier that counts', () => {
  const { book, rendition, media } = read(
    `<dc:identifier>first</dc:identifier><dc:identifier id="i"> second </dc:identifier>
    <dc:contributor opf:role="pbl">Eve</dc:contributor>
    <meta property="rendition:layout">reflowable</meta><meta property="rendition:layout">pre-paginated</meta>
    <meta property="media:duration">1:00</meta><meta property="media:duration" refines="#x">2s</meta>
    <meta property="media:narrator">Ned</meta><meta property="media:active-class">on</meta>`,
    'unique-identifier="i"',
  )
  // Blanks around the chosen identifier are trimmed. With no publisher element, the contributor
  // with the role pbl takes that place, as a list of people.
  expect([book.identifier, book.publisher]).toEqual(['second', [{ name: 'Eve', sortAs: null }]])
  // Of two layouts the later one counts.
  expect(rendition).toEqual({ layout: 'pre-paginated' })
  // The empty key holds the duration of the whole book, 1:00 or 60 seconds; the others are ids of
  // the refined items without their hash.
  expect(media).toEqual({
    narrator: ['Ned'],
    activeClass: 'on',
    duration: new Map([
      ['', 60],
      ['x', 2],
    ]),
  })
  // A unique-identifier that matches no id falls back to the identifier that is there.
  expect(
    read('<dc:identifier>only</dc:identifier>', 'unique-identifier="none"').book.identifier,
  ).toBe('only')
})

test.each([
  ['00:01:02.5', 62.5],
  ['1:30', 90],
  ['12.5s', 12.5],
  ['300ms', 0.3],
  ['5min', 300],
  ['2h', 7200],
  ['1.5', 1.5],
  ['', undefined],
])('the clock value %s is %s seconds', (text, seconds) => {
  // Parts between colons count by sixties, so 00:01:02.5 is 60 plus 2.5. A bare number means
  // seconds, and empty text gives undefined, not zero.
  expect(parseClock(text)).toBe(seconds)
})
