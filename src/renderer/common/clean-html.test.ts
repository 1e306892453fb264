// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { cleanHtml } from './clean-html'

it.for([
  ['<span style="color:red">x<sup>2</sup></span>', '<span style="color:red">x<sup>2</sup></span>'],
  ['<img src="a.png" onerror="steal()"><script>steal()</script>', '<img src="a.png">'],
  ['<a href="javascript:steal()">a</a>', '<a>a</a>'],
  ['a<style>body { display: none }</style><iframe src="https://a.example"></iframe>', 'a'],
  ['<form action="https://a.example">Password<input></form>', 'Password'],
  ['<b id="app" popover>a</b>', '<b id="user-content-app">a</b>'],
  ['<a href="#/index">a</a><a href="https://a.example">b</a>', '<a>a</a><a href="https://a.example">b</a>'],
  ['<b class="J_order draggable formula">a</b>', '<b class="formula">a</b>'],
] as const)('cleans %s', ([markup, cleaned]) => expect(cleanHtml(markup)).toBe(cleaned))
