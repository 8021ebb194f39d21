// Loaded by every Node in the Windows, since Wine 8 differs from Windows here.
const fs = require('node:fs');
const { syncBuiltinESMExports } = require('node:module');
const { Socket } = require('node:net');

// It can't set when a quiet connection is tested, and Node then refuses to open it. So nothing is set.
Socket.prototype.setKeepAlive = function () {
  return this;
};

// A file that was removed stays in its folder for a moment, and the folder can't be removed.
for (const [owner, name] of [
  [fs, 'rmSync'],
  [fs.promises, 'rm'],
]) {
  const remove = owner[name];
  owner[name] = (path, options) => remove(path, { maxRetries: 20, ...options });
}
syncBuiltinESMExports();
