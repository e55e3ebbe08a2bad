"""Free voices on this computer: one process, models loaded when they are first needed."""
