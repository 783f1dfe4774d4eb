/*
 * Checks how a configured server address becomes an origin: blanks and trailing slashes go, http
 * turns into https except for the host "localhost" itself, and a blank setting gives the page's
 * own origin.
 */
import { expect, test } from 'vitest'
import { serverOriginFrom } from '../serverOrigin'

test.each([
  [' https://api.example.com// ', 'https://api.example.com'],
  ['http://api.example.com', 'https://api.example.com'],
  ['http://localhost.example.com', 'https://localhost.example.com'],
  ['http://localhost:8080/', 'http://localhost:8080'],
  ['  ', 'https://own.example.com'],
])('the server configured as "%s" is %s', (configured, expected) => {
  expect(serverOriginFrom(configured, 'https://own.example.com')).toBe(expected)
})
