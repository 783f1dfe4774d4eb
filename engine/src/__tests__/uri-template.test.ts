/*
 * Expands URI templates from a map of values and lists the variables they name.
 */
import { expect, test } from 'vitest'
import { getVariables, replace } from '../uri-template'

/**
 * 'b' is empty and 'c' absent: {?a,b,c} keeps 'b=' but drops 'c'. A prefix length of 0 is no
 * modifier, so 'a:0' is looked up as a name.
 */
const values = new Map([
  ['a', 'x/y'],
  ['b', ''],
  ['fox', '🦊é?'],
  ['a:0', 'odd'],
])

test.each([
  ['{a}', 'x%2Fy'],
  ['{+a}', 'x/y'],
  ['{#a}', '#x/y'],
  ['{?a,b,c}', '?a=x%2Fy&b='],
  ['{;b}', ';b'],
  ['{/a,b}', '/x%2Fy/'],
  ['{.a,c}', '.x%2Fy'],
  ['{c}', ''],
  ['{?c}', ''],
  ['{a:1}', 'x'],
  ['{a*}', 'x%2Fy'],
  ['{a:0}', 'odd'],
  ['{fox:1,fox:2,fox:9}', ',%F0%9F%A6%8A,%F0%9F%A6%8A%C3%A9%3F'],
  ['a b/{b}{}{+fox}{a', 'a b/{}%F0%9F%A6%8A%C3%A9?{a'],
])('%s', (template, expanded) => {
  expect(replace(template, values)).toBe(expanded)
})

test('variables are listed once, without operators and modifiers', () => {
  expect([...getVariables('{a}/{?b,c:3}{#a*}')]).toEqual(['a', 'b', 'c'])
})
