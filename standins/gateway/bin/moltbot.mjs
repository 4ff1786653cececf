#!/usr/bin/env node
await import('../../../dist/standins/gateway/index.js');
