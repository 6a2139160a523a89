// What the host's bridge script does for the interface, without any of its rules.
shellBridge.expose('host', {
  invoke: shellBridge.invoke,
  on: shellBridge.on,
  pathForFile: shellBridge.pathForFile,
});
