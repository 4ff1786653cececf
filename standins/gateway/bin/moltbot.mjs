#!/usr/bin/env node
// The command line holds the token, and every user of the machine can read it.
process.title = 'moltbot';
await import('../../../dist/standins/gateway/index.js');
