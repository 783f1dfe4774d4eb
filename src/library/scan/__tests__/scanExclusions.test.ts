/*
 * Checks how hidden paths are matched, added, stored and taken back. The cases mix slashes,
 * backslashes, blanks and trailing slashes, because paths have to compare equal in all these
 * spellings. Two small builders make the entries, and the tables list the paths or the list
 * expected for each case.
 */
import { expect, test } from 'vitest'
import {
  addScanExclusion,
  isExcluded,
  lastPathSegment,
  parentDirOf,
  parseScanExclusions,
  removeExclusion,
  type ScanExclusion,
  serializeExclusions,
} from '../scanExclusions'

const dir = (value: string): ScanExclusion => ({ type: 'dir', value })
const file = (value: string): ScanExclusion => ({ type: 'file', value })

test.each([
  ['a folder hides all below it', dir('Books/'), ['Books/a.epub', 'Books/x/b.txt']],
  ['a file hides itself', file('Books/a.epub'), ['Books/a.epub']],
])('%s', (_, exclusion, hidden) => {
  // `Books2/c.epub` shares the prefix without lying in the folder, and `Books` is the folder's own
  // path; neither may be hidden by `Books/`.
  const paths = ['Books/a.epub', 'Books/x/b.txt', 'Books2/c.epub', 'Books']
  expect(paths.filter((relativePath) => isExcluded({ relativePath }, [exclusion]))).toEqual(hidden)
})

test.each<[string, ScanExclusion[], ScanExclusion, ScanExclusion[] | 'the same']>([
  [
    'a folder replaces those inside it',
    [dir('A/b'), file('A/c')],
    dir('/A/'),
    [file('A/c'), dir('A/')],
  ],
  ['a folder inside a hidden one', [dir('A')], dir('A/b'), 'the same'],
  ['a folder hidden before', [dir('A/')], dir('A'), 'the same'],
  ['a folder with a longer name', [dir('A')], dir('AB'), [dir('A'), dir('AB')]],
  ['a file in a hidden folder', [dir('A')], file('A\\b.txt'), [dir('A'), file('A/b.txt')]],
  ['no path at all', [], dir(' / '), 'the same'],
])('hiding %s', (_, before, added, after) => {
  const result = addScanExclusion(before, added)
  // Identity matters here, not just equal content: the listing takes the same array as a sign that
  // nothing has to be saved.
  if (after === 'the same') expect(result).toBe(before)
  else expect(result).toEqual(after)
})

test('stored paths are read in one form, and found again when they are taken back', () => {
  // The first two name one folder and the last has no path, so one entry is left, in the spelling
  // that came first.
  const stored = serializeExclusions([dir(' \\Books\\x\\ '), dir('Books/x'), file('')])
  const exclusions = parseScanExclusions(stored)
  expect(exclusions).toEqual([dir('Books/x/')])
  // The type counts as well: a file entry does not take back a folder with the same path.
  expect(removeExclusion(exclusions, file('Books/x'))).toEqual(exclusions)
  expect(removeExclusion(exclusions, dir('Books/x'))).toEqual([])
  expect(parseScanExclusions('[null, 1, {"value": 2}]')).toEqual([])
  expect(parseScanExclusions('{')).toEqual([])
})

test('a file is offered to be hidden with its folder, if it has one', () => {
  // The leading slash is dropped before the folder is looked for, so none is left.
  expect(parentDirOf({ relativePath: '/a.epub' })).toBeNull()
  expect(parentDirOf({ relativePath: 'Books\\x\\b.txt' })).toBe('Books/x')
  expect(lastPathSegment('Books/x/')).toBe('x')
})
